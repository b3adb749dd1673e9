import { readFileSync } from 'node:fs';
import { writePdf } from '../../http/pdf.ts';
import type { FileContent, World } from './world.ts';

const PICTURE = 'shop-front.jpg';

/** Adds a picture and a PDF to the documents, and a report with formatted text to a case. */
export function addRichTexts(world: World): void {
  const origin = { owner: 'user-kwame', age: 1 };
  const picture = readPicture();
  const prices = ['Deck oven: 14,900', 'Display fridge: 2,950', 'Shop counter in oak: 7,450'];
  const files = {
    'The new shop': picture,
    'Price list': { name: 'prices.pdf', type: 'application/pdf', content: writePdf('Price list', prices) },
  };
  for (const [name, file] of Object.entries(files)) {
    const { id } = world.add('Documents', origin, { name });
    world.attach('Documents', id, 'filename', file);
    world.link('accounts_documents', 'account-1', id);
  }
  const report = `<h3>Visit of the new shop</h3><p>The <b>counter</b> fits. Still <i>missing</i>:</p>
<ul><li>the lamp over the door</li><li>two shelves</li></ul>
<p>${embedPicture(world, picture)}</p>`;
  Object.assign(world.data.records.Cases?.at(-1) ?? {}, { visit_report: report });
}

/** Adds a picture for formatted texts, and returns the markup that shows it. */
export function embedPicture(world: World, picture: FileContent): string {
  const { id } = world.add('EmbeddedFiles', { owner: 'user-kwame', age: 1 }, { name: picture.name });
  world.attach('EmbeddedFiles', id, 'embedded_image', picture);
  return `<img src="rest/v11_1/EmbeddedFiles/${id}/file/embedded_image" alt="The shop from the street">`;
}

export function readPicture(): FileContent {
  const content = readFileSync(new URL(`../files/${PICTURE}`, import.meta.url));
  return { name: PICTURE, type: 'image/jpeg', content };
}

/** Adds special cases of addresses: an account with two, one without any, and one without a position on the map. */
export function varyAddresses({ data: { records } }: World): void {
  const find = (name: string) => records.Accounts?.find((account) => account.name === name);
  const [two, none, lost] = [find('Möller & Söhne'), find("L'Atelier d'Éloïse"), find('Studio <b>Bold</b>')];
  if (!two || !none || !lost) return;
  Object.assign(two, {
    shipping_address_street: 'Hafenstraße 12, Tor 3',
    shipping_address_postalcode: '20457',
    shipping_address_city: 'Hamburg',
    shipping_address_country: 'Germany',
  });
  for (const part of ['street', 'postalcode', 'city', 'state', 'country'])
    none[`billing_address_${part}`] = '';
  records.Geocode =
    records.Geocode?.filter(({ parent_id }) => parent_id !== none.id && parent_id !== lost.id) ?? [];
}
