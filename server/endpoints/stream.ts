/*
 * Answers requests for a record's activities, for social network posts and for a web page. The
 * activities come from the ordinary record list, which gets a rewritten copy of the call; the
 * other two answers are built from fixed texts. Lists go back as plain values for JSON, while the
 * page is wrapped in a `ContentAnswer` to go out as HTML.
 */
import { ContentAnswer } from '../http/answer.ts';
import type { Query } from '../http/query-string.ts';
import type { Call } from './call.ts';
import { findRecord, listRecords } from './records.ts';

/** The posts about a record, and its changes. */
export function listActivitiesOf(call: Call) {
  const { _module, id } = findRecord(call);
  const about: Query = { parent_type: _module, parent_id: id };
  const { query } = call.request;
  // No filter, a single one or a list of them all end up in one flat list, with the condition for
  // this record last.
  const filter = [...[query.filter ?? []].flat(), about];
  // The order inside `query` matters: the client's own `order_by` replaces the default, but the
  // combined filter replaces the client's.
  return listRecords({
    ...call,
    names: { ...call.names, module: 'Activities' },
    request: { ...call.request, query: { order_by: 'date_entered:desc', ...query, filter } },
  });
}

const posts = [
  'The new oven line stands in our showroom. Come and bring your own dough!',
  'Closed on Monday: the whole team plants trees.',
  'Small shop (< 40 m²)? We have ovens & fridges that fit.',
  'Thank you for 2,000 visitors at the spring fair.',
];

/** The latest short messages of an account in a social network. */
export function readFeed({ names, request }: Call) {
  const account = names.id.replace(/^@/, '');
  const user = { name: account, screen_name: account, profile_image_url_https: '' };
  // A count of 2 gives the first two posts. A missing count, 0 or a text that isn't a number gives
  // all of them.
  return posts.slice(0, Number(request.query.count) || posts.length).map((text, index) => {
    // The posts are 1, 31, 61 and 91 hours old, so the newest comes first.
    const date = new Date(Date.now() - (index * 30 + 1) * 3_600_000).toUTCString();
    // The social network writes "Fri, 05 Jun 2026 09:30:00 GMT" as "Fri Jun 05 09:30:00 +0000 2026".
    const [weekday, day, month, year, time] = date.replace(',', '').split(' ');
    return {
      id_str: String(9000 + index),
      created_at: `${weekday} ${month} ${day} ${time} +0000 ${year}`,
      text,
      source: '<a href="https://social.example" rel="nofollow">Social Web App</a>',
      user,
    };
  });
}

/** A page of the company's own website, for the dashlet that shows a web page. */
export function showCanteenMenu(): ContentAnswer {
  const dishes = [
    'Monday: soup and fresh bread',
    'Tuesday: baked fish',
    'Wednesday: lentils',
    'Thursday: pizza',
    'Friday: potato pancakes',
  ];
  const page = `<!doctype html><meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="light dark"><title>Canteen</title>
<body style="font: 18px sans-serif; margin: 2rem"><h1>Canteen</h1><ul><li>${dishes.join('<li>')}</ul>`;
  return new ContentAnswer(page, { 'content-type': 'text/html; charset=utf-8' });
}
