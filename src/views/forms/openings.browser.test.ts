import { expect, test } from 'vitest';
import { app } from '../../framework/app';
import type { View } from '../../framework/components/view';
import appointments from '../appointments';
import type { Opening } from '../drafts/drafts';
import { EditView } from '../edit/edit-view';
import { startWithServer } from '../edit/test-server-form';
import leadConversion from '../lead-conversion';
import { LeadConversionView } from '../lead-conversion/lead-conversion-view';
import posts from '../posts';
import { TaggableView } from '../posts/taggable-view';
import { openStored } from './openings';

const escalated = { $record: 'Escalations', values: { parent_type: 'Cases', parent_id: 'case-1' } };
const comment = {
  $record: 'Comments',
  values: { parent_id: 'activity-5' },
  link: { name: 'comments', isNew: true, module: 'Activities', values: { id: 'activity-5' } },
};

// Phones keep these when the app is updated, so they never change. A new kind of opening gets another row.
test.each<[what: string, address: string, stored: Opening, view: new (options: never) => View, data: object]>(
  [
    [
      'a new record',
      'Cases/case-1',
      {
        module: 'Escalations',
        values: { model: escalated, create: true, place: 1 },
        data: {},
        isOnlyClosed: true,
      },
      EditView,
      { parent_id: 'case-1' },
    ],
    [
      'a series',
      'Meetings',
      { module: 'Meetings', series: { modelId: 'meeting-1' } },
      EditView,
      { id: 'meeting-1' },
    ],
    ['a conversion', 'Leads/lead-3', { module: 'Leads', conversion: 'lead-3' }, LeadConversionView, {}],
    [
      'a post',
      'Accounts',
      {
        module: 'Comments',
        post: { post: comment, options: { relate: true, fields: ['parent_id', 'data'] } },
      },
      TaggableView,
      { parent_id: 'activity-5' },
    ],
    [
      'a comment',
      'Contacts/contact-1',
      { module: 'Contacts', comment: { id: 'contact-1', field: 'commentlog', isEdit: false } },
      TaggableView,
      { id: 'contact-1' },
    ],
  ],
)(
  '%s returns from what the phone has stored before an update of the app',
  async (_what, address, stored, view, data) => {
    await startWithServer('openings', appointments, leadConversion, posts);
    app.controller.navigate(address);
    await openStored({ ...stored, place: 1 });
    const getScreen = () => app.controller.layoutManager.getLayouts().at(-1)?.getMainView();
    await expect.poll(getScreen).toBeInstanceOf(view);
    expect(getScreen()?.model?.attributes ?? {}).toMatchObject(data);
  },
);
