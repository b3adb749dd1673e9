import { app } from '../../framework/app';
import type { DomEvents } from '../../framework/components/element-owner';
import { DashletView } from '../base/dashlet-view';
import { type FeedPost, getFeedAccount, readFeed } from './read-feed';

declare module '../../ui/component-registry' {
  interface ViewTypes {
    'twitter-container-dashlet': typeof SocialFeedDashlet;
  }
}

const DAY = 24 * 60 * 60 * 1000;

/** The actions on a post. They open the page of the social network. */
const ACTIONS = [
  { icon: 'actions.reply', label: 'LBL_TWITTER_REPLY', path: 'intent/tweet?in_reply_to=' },
  { icon: 'actions.retweet', label: 'LBL_TWITTER_RETWEET', path: 'intent/retweet?tweet_id=' },
  { icon: 'actions.favorite', label: 'LBL_TWITTER_FAVORITE', path: 'intent/favorite?tweet_id=' },
];

/** The latest posts of a customer on a social network, or of the account in the dashlet's settings. */
export class SocialFeedDashlet extends DashletView {
  override showsRecords = false;
  override className = 'dashlet social-feed';
  override template = 'social-feed';
  posts: FeedPost[] = [];
  readonly actions = ACTIONS;

  override events(own?: DomEvents): DomEvents {
    return super.events({ 'click [data-address]': this.#openPage, ...own });
  }

  override onAfterRender(): void {
    super.onAfterRender();
    app.liveRelativeDates.add(this.$('time').get());
  }

  override loadData(): Promise<void> {
    const account = String(this.settings.twitter ?? '') || getFeedAccount(this.options.parentModel);
    const count = Number.parseInt(String(this.settings.limit), 10) || app.config.maxQueryResult;
    const read = (url: string) => this.apiCall('read', url);
    return this.loadContent(
      async () => (account ? readFeed(account, count, read) : []),
      (posts) => {
        this.posts = posts;
        this.render();
        return posts.length > 0;
      },
    );
  }

  /** The template data. Older posts show their date, and the latest ones how long ago they were written. */
  get entries(): object[] {
    return this.posts.map((post) => ({
      ...post,
      value: post.text,
      isOld: post.date && Date.now() - post.date.getTime() > DAY,
      address: `${encodeURIComponent(post.screenName)}/status/${encodeURIComponent(post.id)}`,
    }));
  }

  #openPage({ target, currentTarget }: JQuery.ClickEvent): void {
    if (target.closest('a')) return;
    app.deviceServices.openUrl(`${app.config.socialNetworkUrl}/${currentTarget.dataset.address}`);
  }
}
