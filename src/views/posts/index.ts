import './post.css';
import './posts.css';
import type { Area } from '../../ui/areas/area';
import { CommentsListView } from './comments-list-view';
import { TaggableView } from './taggable-view';

export { continuePost, showComment, writeComment, writePost } from './write-post';
export { CommentsListView };

/** Posts between users: the screen for writing them, and the comments on a post. */
const posts: Area = {
  views: [
    { baseType: 'taggable', cmp: TaggableView },
    { baseType: 'list', module: 'Comments', cmp: CommentsListView },
  ],
  templates: import.meta.glob('./**/*.hbs', { eager: true, import: 'default' }),
};
export default posts;
