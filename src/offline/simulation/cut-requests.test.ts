import type { History } from './test-history';
import { testMoments } from './test-moments';

const count = ({ server }: History) => server.requests;

testMoments({
  'a request is lost before the server gets it': {
    fail: ({ server }, moment) => {
      server.fault = { in: moment, fault: { cut: 'before' } };
    },
    count,
  },
  'an answer is lost': {
    fail: ({ server }, moment) => {
      server.fault = { in: moment, fault: { cut: 'after' } };
    },
    count,
  },
});
