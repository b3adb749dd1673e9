import { signatures } from '../users.ts';
import type { Person } from './contacts.ts';
import { letter } from './letter.ts';
import type { World } from './world.ts';

const sally = 'user-sally';

interface Mail {
  name: string;
  text: string;
  state: 'Archived' | 'Draft';
  age: number;
  isReceived?: boolean;
}

const mails: Mail[] = [
  {
    name: 'Width of the oven',
    text: '<p>Dear Sally,</p><p>does the <b>large oven</b> fit through a door of 92 cm?</p><ul><li>Height: 205 cm</li></ul>',
    state: 'Archived',
    age: 1,
    isReceived: true,
  },
  { name: 'Our offer', text: '<p>Here is the offer that we talked about.</p>', state: 'Archived', age: 2 },
  { name: 'Visit next week', text: '<p>Would Tuesday suit you?</p>', state: 'Draft', age: 0 },
];

/** Adds emails between Sally and the first contact, with templates and signatures. */
export function addEmails(world: World, people: Person[]): void {
  const [person] = people;
  if (!person) return;
  for (const { name, text, state, age, isReceived = false } of mails) {
    const { id } = world.add(
      'Emails',
      { owner: sally, age },
      {
        name,
        state,
        description_html: text,
        date_sent: state === 'Draft' ? '' : world.clock.past(age, 9, 12),
        outbound_email_id: isReceived ? '' : 'mail-sally',
        parent_type: 'Accounts',
        parent_id: person.company.id,
      },
    );
    const customer = {
      parent_type: 'Contacts',
      parent_id: person.id,
      email_address: person.details.email[0]?.email_address,
    };
    const seller = { parent_type: 'Users', parent_id: sally, email_address: 'sally@crm.example' };
    const [from, to] = isReceived ? [customer, seller] : [seller, customer];
    const participants = {
      from,
      to,
      ...(name === 'Our offer' && { cc: { email_address: 'office@crm.example' } }),
    };
    for (const [address_type, participant] of Object.entries(participants)) {
      world.add('EmailParticipants', { owner: sally, age }, { ...participant, address_type, email_id: id });
    }
    if (name !== 'Our offer') continue;
    const offer = letter('Offer', ['To whom it may concern', 'One oven, fitted, with training.']);
    const note = world.add(
      'Notes',
      { owner: sally, age },
      { name: offer.name, email_id: id, attachment_flag: true },
    );
    world.attach('Notes', note.id, 'filename', offer);
  }
  addTemplates(world);
}

function addTemplates(world: World): void {
  const templates = [
    {
      name: 'Thank you for your visit',
      subject: 'Thank you for your visit',
      body_html:
        '<p>It was a pleasure to show you our machines. This is what we talked about:</p><ul><li></li></ul>',
    },
    {
      name: 'Offer',
      subject: 'Our offer for $account_name',
      body_html: '<p>Dear $contact_first_name,</p><p>you find our offer attached.</p>',
      has_variables: true,
    },
  ];
  for (const template of templates) world.add('EmailTemplates', { owner: 'user-teresa', age: 90 }, template);
  for (const [index, signature] of signatures.entries()) {
    world.add('UserSignatures', { owner: sally, age: 90 }, { ...signature, is_default: index === 0 });
  }
}
