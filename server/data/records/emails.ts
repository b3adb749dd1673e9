import { writePdf } from '../../http/pdf.ts';
import { signatures } from '../users.ts';
import type { Person } from './contacts.ts';
import { letter } from './letter.ts';
import { embedPicture, readPicture } from './rich-texts.ts';
import type { FileContent, World } from './world.ts';

const sally = 'user-sally';

interface Mail {
  name: string;
  text: string;
  state: 'Archived' | 'Draft';
  age: number;
  isReceived?: boolean;
  copyTo?: string;
  files?: FileContent[];
}

const mails: Mail[] = [
  {
    name: 'Width of the oven',
    text: '<p>Dear Sally,</p><p>does the <b>large oven</b> fit through a door of 92 cm?</p><ul><li>Height: 205 cm</li></ul>',
    state: 'Archived',
    age: 1,
    isReceived: true,
  },
  {
    name: 'Our offer',
    text: '<p>Here is the offer that we talked about.</p>',
    state: 'Archived',
    age: 2,
    copyTo: 'office@crm.example',
    files: [letter('Offer', ['To whom it may concern', 'One oven, fitted, with training.'])],
  },
  { name: 'Visit next week', text: '<p>Would Tuesday suit you?</p>', state: 'Draft', age: 0 },
];

/** Adds emails between Sally and the first contact, with templates and signatures. */
export function addEmails(world: World, [person]: Person[]): void {
  if (!person) return;
  for (const mail of mails) addEmail(world, person, mail);
  addTemplates(world);
}

/** Adds an email with a plan, a photo and a text that uses most kinds of markup. */
export function addPlans(world: World, [person]: Person[]): void {
  if (!person) return;
  const photo = readPicture();
  const doors = ['Front door: 92 cm', 'Back door: 110 cm'];
  addEmail(world, person, {
    name: 'Plan of the new shop',
    text: `<p>Dear Sally,</p><p>the plan and a photo are attached. Please send them to your fitters, too.</p>
<table><tr><th>Door</th><th>Width</th></tr><tr><td>Front</td><td>92 cm</td></tr><tr><td>Back</td><td>110 cm</td></tr></table>
<p>We still need:</p><ul><li>an offer for the counter</li><li>a date for the visit</li></ul>
<p>You find the way <a href="https://harbour-bakery.example/shops">on our website</a>.</p><p>${embedPicture(world, photo)}</p>`,
    state: 'Archived',
    age: 3,
    isReceived: true,
    files: [{ name: 'plan.pdf', type: 'application/pdf', content: writePdf('Plan', doors) }, photo],
  });
}

function addEmail(world: World, person: Person, mail: Mail): void {
  const { name, text, state, age, isReceived = false, copyTo, files = [] } = mail;
  const origin = { owner: sally, age };
  const { id } = world.add('Emails', origin, {
    name,
    state,
    description_html: text,
    date_sent: state === 'Draft' ? '' : world.clock.past(age, 9, 12),
    outbound_email_id: isReceived ? '' : 'mail-sally',
    parent_type: 'Accounts',
    parent_id: person.company.id,
  });
  const customer = {
    parent_type: 'Contacts',
    parent_id: person.id,
    email_address: person.details.email[0]?.email_address,
  };
  const seller = { parent_type: 'Users', parent_id: sally, email_address: 'sally@crm.example' };
  const [from, to] = isReceived ? [customer, seller] : [seller, customer];
  const participants = { from, to, ...(copyTo && { cc: { email_address: copyTo } }) };
  for (const [address_type, participant] of Object.entries(participants)) {
    world.add('EmailParticipants', origin, { ...participant, address_type, email_id: id });
  }
  for (const file of files) {
    const note = world.add('Notes', origin, { name: file.name, email_id: id, attachment_flag: true });
    world.attach('Notes', note.id, 'filename', file);
  }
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
