import { testMoments } from './test-moments';

testMoments({
  'the phone crashes after a transaction': {
    fail: ({ phone }, moment) => {
      phone.death = { in: moment, when: 'after' };
    },
    count: ({ phone }) => phone.transactions,
  },
});
