import type { Page } from 'playwright';

export const MODULES = 150;
export const FIELDS = 150;

/** Adds as many custom modules as on a company's server, each a copy of the accounts module with its own fields. */
export async function enlargeMetadata(page: Page): Promise<void> {
  await page.route('**/metadata?*', async (route) => {
    const response = await route.fetch();
    const json = await response.json();
    const { fields, ...pattern } = json.modules.Accounts;
    for (let number = Object.keys(json.modules).length; number < MODULES; number++) {
      const own = { ...fields };
      for (let index = Object.keys(own).length; index < FIELDS; index++) {
        const name = `own_${index}_c`;
        own[name] = {
          name,
          type: 'varchar',
          vname: `LBL_OWN_${index}`,
          len: 255,
          audited: false,
          massupdate: true,
        };
      }
      json.modules[`own_Module${number}`] = { ...pattern, fields: own };
    }
    await route.fulfill({ response, json });
  });
}
