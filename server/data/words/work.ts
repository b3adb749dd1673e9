/** Typical notes about work: a subject, and a few more words. */
export type Subject = [name: string, description: string];

/**
 * Each entry is a pair, and its meaning depends on the position alone: both parts are strings, so
 * swapping them still compiles. The type has to be stated, as otherwise the pairs would be
 * inferred as string arrays of any length. The texts are written as arrays rather than passed
 * through `splitWords`, because many contain commas: "Has it arrived, and is the price within the
 * budget?" would be cut in two. No customer or person is named, so a text isn't tied to one
 * record.
 */
export const calls: Subject[] = [
  ['Call about the proposal', 'Has it arrived, and is the price within the budget?'],
  ['Agree on a delivery date', 'The street is closed on Mondays, so any other day will do.'],
  ['Ask how the trial went', 'Two weeks with the new machine: what do the people who use it say?'],
  ['Return call', 'Asked for the price of spare parts and for somebody to look at the door seal.'],
  ['First call', 'Introduce ourselves and find out who decides.'],
  ['Talk about the yearly contract', 'Runs out next month. Offer the longer one with training included.'],
  ['Confirm the visit', 'Two of us are coming; ask where we can park.'],
  ['Question about the guarantee', 'They want to know whether it covers the door as well.'],
  ['Payment by instalments', 'Three parts would be fine for us. Check with the office first.'],
  ['Thank them for the order', 'And ask whether we may name them as a reference.'],
  ['News from the bank', 'The loan should have been decided this week.'],
  ['Short call before the weekend', 'Anything still missing for Monday?'],
];

/**
 * Times are given only in relation to the meeting or as a season, as in "Took over in spring". A
 * calendar date would go stale, since the sample data is created for whatever moment is passed to
 * it. Where a text mentions goods, it should match the catalogue in `products.ts`: the ninety
 * panels for the roof lie within the 20 to 180 that are usual for an order of solar panels. Keep
 * to such ranges when adding entries.
 */
export const meetings: Subject[] = [
  ['Visit to the new shop', 'Measure the counter and take pictures of the power sockets.'],
  ['Walk through the floor plan', 'Bring the second version, with the oven near the back door.'],
  ['Show a machine at work', 'They bring their own dough.'],
  ['Contract talk', 'Payment terms and delivery date are still open.'],
  ['Yearly review', 'What went well, what broke, what they plan next.'],
  ['Meet the new owner', 'Took over in spring. Wants to know what has been agreed so far.'],
  ['Look at the roof', 'Room for ninety panels? The building is listed, so ask for the permit.'],
  ['Lunch with purchasing', 'No presentation this time.'],
  ['Hand over the machines', 'The fitter explains, we bring the cake.'],
  ['Tour of our showroom', 'Four people, one of them uses a wheelchair: take the back entrance.'],
  ['Choose colours and lights', 'Bring the samples in oak and ash.'],
  ['Talk to the builders', 'When can the counter come in without standing in their way?'],
  ['Plan the trackers', 'Which vans first, and who looks at the map?'],
  ['Opening party', 'Flowers are ordered.'],
];

/**
 * Two tasks, the price of spare parts and the oak samples, have an empty description. The pair
 * still needs its second element, because the type doesn't allow leaving it out. Code that shows a
 * description must therefore cope with an empty string, which is falsy but not undefined, so a
 * default set with `??` wouldn't replace it. The names are phrased as instructions and are unique
 * within the list, which lets a reader tell tasks apart even without a description. The two or
 * four batteries in the last entry fit the usual quantity of 1 to 4.
 */
export const tasks: Subject[] = [
  ['Send the proposal', 'With the longer guarantee, as discussed.'],
  ['Ask for the floor plan', 'We need the width of the door as well.'],
  ['Book the fitter', 'Two days, best at the beginning of the week.'],
  ['Check the price of spare parts', ''],
  ['Write up the visit', 'Add the pictures to the account.'],
  ['Remind them of the signed contract', 'Promised for last week.'],
  ['Send the invoice again', 'The first one went to the old address.'],
  ['Prepare the training day', 'Eight people, half of them new.'],
  ['Order oak samples', ''],
  ['Find out who decides', 'The buyer would not say.'],
  ['Compare with last year', 'They ask why maintenance costs more now.'],
  ['Answer the tender', 'Three references and the certificate for the fridges.'],
  ['Arrange a machine on loan', 'From the day the old one goes until the new one runs.'],
  ['Update the phone numbers', 'They have moved to the new building.'],
  ['Thank them for the recommendation', 'A handwritten card, please.'],
  ['Calculate the solar roof again', 'With two batteries instead of four.'],
];

/**
 * These are lasting facts about a customer, not things to do, so the names are topics and the
 * descriptions carry the content; none of them is empty. Several notes may well be read side by
 * side, so a new one shouldn't contradict the others: "Opening hours" has the customer closed on
 * Mondays and open from five on other days. The array is exported as it is and can be changed by
 * whoever imports it. Sort or shorten a copy, because a change in place would reach all other
 * importers.
 */
export const notes: Subject[] = [
  ['Opening hours', 'Closed on Mondays. On other days somebody is there from five in the morning.'],
  ['Who decides', 'The owner signs, but listens to the shop manager.'],
  ['After the visit', 'Friendly talk. The old machine will not last another winter.'],
  ['Competitor', 'Has an offer that is cheaper by a tenth, without fitting and training.'],
  ['Way to the back entrance', 'Second gate on the left, then ring twice.'],
  ['Plans for next year', 'A second shop near the station, and two more vans.'],
  ['Payment', 'Pays late, but always pays. No reminders before the tenth.'],
  ['Languages', 'The owner prefers to write in English; the workshop speaks anything.'],
  ['Power supply', 'Three-phase current in the back room only. The meter is in the cellar.'],
  ['What matters to them', 'Quiet machines: people live above the shop.'],
];

/** Typical requests from customers, by type of case, and their solutions. */
export const cases: [type: string, name: string, description: string, solution: string][] = [
  [
    'Fault',
    'Oven does not reach its temperature',
    'Stops at 180 degrees since this morning.',
    'Replaced the heating rod.',
  ],
  [
    'Fault',
    'Display fridge is noisy',
    'Rattles every few minutes, also at night.',
    'The fan had come loose.',
  ],
  [
    'Fault',
    'Tracker shows the van at sea',
    'Van 12 seems to be two kilometres off the coast.',
    'Updated the device.',
  ],
  [
    'Fault',
    'Cold room door springs open',
    'It closes, and opens again after a minute.',
    'Adjusted the hinges.',
  ],
  ['Fault', 'Charger switches off', 'After an hour, on hot days only.', 'Moved it into the shade.'],
  ['Fault', 'Dough mixer smells of rubber', 'Since yesterday, when it runs fast.', 'Replaced the belt.'],
  [
    'Fault',
    'No figures from the solar roof',
    'The app shows nothing since the storm.',
    'The router had no power.',
  ],
  [
    'Fault',
    'Light over the counter flickers',
    'Only when the oven is on.',
    'Put it on a circuit of its own.',
  ],
  [
    'Delivery',
    'Two shelves are missing',
    'The delivery note says twelve, but ten came.',
    'Sent the two shelves by courier.',
  ],
  [
    'Delivery',
    'Counter has a scratch',
    'On the left side, about ten centimetres long.',
    'Polished it on site.',
  ],
  [
    'Delivery',
    'Nobody was there to unload',
    'The driver came at six, we open at eight.',
    'Delivered again the next day.',
  ],
  ['Delivery', 'Wrong colour of the lamps', 'Ordered in black, got white.', 'Exchanged the lamps.'],
  [
    'Invoice',
    'Wrong VAT number on the invoice',
    'The last digit should be a 7.',
    'Sent a corrected invoice.',
  ],
  ['Invoice', 'Paid twice', 'Both the reminder and the invoice were paid.', 'Paid back the second amount.'],
  ['Invoice', 'Discount is missing', 'Five percent were agreed by phone.', 'Sent a credit note.'],
  [
    'Question',
    'How do we clean the steam pipe?',
    'The handbook shows the old model.',
    'Sent the page for the new model.',
  ],
  [
    'Question',
    'Can the charger be moved?',
    'The yard will be paved in autumn.',
    'Yes, our fitter needs half a day.',
  ],
  ['Question', 'Is there a course in French?', 'Four colleagues would come.', 'Yes, in Lyon every spring.'],
];
