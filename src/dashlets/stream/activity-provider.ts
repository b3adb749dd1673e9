import type { ProviderDefinition } from '../../views/list/item-data/list-item-data-provider';
import { describePost } from '../../views/posts/describe-post';

/** Shows an entry of the activity stream: a post, or an action on a record. */
export const activityProvider: ProviderDefinition & { name: string } = {
  name: 'activity',
  prepareItemData: (activity) => ({
    ...describePost(activity),
    itemId: activity.id,
    activity_type: activity.get('activity_type'),
    isPost: activity.get('activity_type') === 'post',
  }),
};
