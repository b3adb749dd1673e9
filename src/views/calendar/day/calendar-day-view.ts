import dayjs from 'dayjs';
import { range } from 'lodash-es';
import { buildRoute } from '../../../app/utils/routes';
import { app } from '../../../framework/app';
import type { DomEvents } from '../../../framework/components/element-owner';
import { getUserTimeFormat } from '../../../framework/format/date-plugin';
import type { BeanCollection } from '../../../framework/records/bean-collection';
import { Context } from '../../../framework/records/context';
import { keepFocus } from '../../../ui/keep-focus';
import { TarvoView, type TarvoViewOptions } from '../../../ui/tarvo-view';
import type { ActivitiesByPeriod } from '../data/calendar-activity';
import type { PeriodRequest } from '../data/date-range';
import { loadDays } from '../data/load-days';
import { type DayLayout, getPosition, HOUR_HEIGHT, HOURS, layOutDay } from './day-layout';

const EMPTY: DayLayout = { dayActivities: [], allDayActivities: [] };
/** The hour labels come from a day without a clock change, so that none is missing. */
const ORDINARY_DAY = '2000-01-01';
/** Number of hours visible above the current time. */
const HOURS_BEFORE_NOW = 3;

/** A single day on a timeline, with overlapping activities side by side. */
export class CalendarDayView extends TarvoView {
  declare collection: BeanCollection;
  override template = 'calendar-day';
  override className = 'calendar-day';
  /** The search text for the activities. */
  query = '';
  #day = dayjs().startOf('day').valueOf();
  #interval: PeriodRequest['interval'] = 'week';
  #loaded?: ActivitiesByPeriod;
  #layout = EMPTY;
  #hasScrolledToNow = false;

  override events(own?: DomEvents): DomEvents {
    return super.events({
      'click .calendar-activity-bar': this.#onActivityClick,
      'click .calendar-day__retry': () => this.loadData(),
      ...own,
    });
  }

  /** A separate context, so that the agenda keeps its days. */
  override initViewContext({ module }: TarvoViewOptions): Context {
    return new Context({ module }).prepare();
  }

  override initialize(options: TarvoViewOptions): void {
    super.initialize(options);
    this.collection.offlineReadDisabled = true;
  }

  /** The labels of the hours, "9 AM" or "09:00", depending on the user's format. */
  get timeLineGrid(): string[] {
    const timeFormat = getUserTimeFormat();
    const isHalfDay = timeFormat.includes('h');
    const midnight = dayjs(ORDINARY_DAY);
    return range(HOURS).map((hour) => midnight.hour(hour).format(isHalfDay ? 'h A' : timeFormat));
  }

  /** Shows another day. Also loads the days around it, because the date picker marks those with activities. */
  async openDay(day: number, interval: PeriodRequest['interval']): Promise<void> {
    this.#day = day;
    this.#interval = interval;
    this.#draw();
    await this.loadData();
  }

  async search(query: string): Promise<void> {
    this.query = query;
    await this.loadData();
  }

  /** Reloads the day. Errors are shown in the view itself. */
  override async loadData(): Promise<void> {
    const { query } = this;
    const endpoint = loadDays({
      interval: this.#interval,
      startDate: this.#day,
      query,
      onLoad: (activities) => {
        this.#loaded = activities;
        this.#draw();
      },
    });
    this.#setState('loading');
    const isLoading = () => this.$el.hasClass('calendar-day--loading');
    await super.loadData({ forceFetch: true, endpoint, message: null }).catch(() => this.#setState('failed'));
    if (isLoading() && !this.collection.getFetchRequest()) this.#setState(undefined, this.#getNotice(query));
  }

  /** Why the day is empty, if that isn't because nothing is planned. */
  #getNotice(query: string): string {
    const { dayActivities, allDayActivities } = this.#layout;
    if (this.#loaded?.unknownDays?.includes(this.#day)) {
      return app.lang.get('LBL_MOBILE_CALENDAR_DAY_NEEDS_CONNECTION');
    }
    const isMissed = query && !dayActivities.length && !allDayActivities.length;
    return isMissed ? app.lang.get('LBL_MOBILE_NOTHING_FOUND', undefined, { text: query }) : '';
  }

  override abortActiveRequests(): boolean {
    const isLoading = Boolean(this.collection.getFetchRequest());
    this.collection.abortFetchRequest();
    return isLoading;
  }

  #setState(state?: 'loading' | 'failed', notice = ''): void {
    this.$el
      .toggleClass('calendar-day--loading', state === 'loading')
      .toggleClass('calendar-day--failed', state === 'failed');
    this.$('.calendar-day__notice').text(notice);
  }

  // Drawing

  override onAfterRender(): void {
    super.onAfterRender();
    this.#draw();
  }

  /** Only redraws the activities, so that the timeline keeps its scroll position. */
  #draw(): void {
    this.#layout = this.#layOut();
    const draw = () => {
      this.$('.calendar-day__all-day').html(app.template.render('calendar-day-allday-items', this.#layout));
      this.$('.timeline__activities').html(app.template.render('calendar-day-items', this.#layout));
    };
    const findAgain = (former: Element) =>
      this.$('.calendar-activity-bar')
        .get()
        .find(({ dataset }) => dataset.id === former.getAttribute('data-id'));
    keepFocus(this.$el, draw, findAgain);
    this.#markNow();
  }

  #layOut(): DayLayout {
    const loaded = this.#loaded;
    const [startDate, endDate] = [dayjs(this.#day), dayjs(this.#day).endOf('day')];
    if (!loaded || startDate.isBefore(loaded.startDate) || endDate.isAfter(loaded.endDate)) return EMPTY;
    return layOutDay({ ...loaded, startDate, endDate }, getLineHeight(), getUserTimeFormat());
  }

  #markNow(): void {
    const now = dayjs();
    const isNear = now.minute() <= 15 || now.minute() >= 45;
    this.$('.timeline-grid__hour--now')
      .toggleClass('hide', !now.isSame(this.#day, 'day'))
      .toggleClass('timeline-grid__hour--overlap', isNear)
      .css('top', getPosition(now))
      .find('bdi')
      .text(now.format(getUserTimeFormat()));
  }

  /** Runs when the day becomes visible. The first time, it scrolls to the current time. */
  onReveal(): void {
    const timeline = this.el.querySelector('.timeline');
    if (!timeline?.clientHeight || this.#hasScrolledToNow) return;
    this.#hasScrolledToNow = true;
    const hour = dayjs().hour();
    if (hour * HOUR_HEIGHT > 0.6 * timeline.clientHeight) {
      timeline.scrollTop = (hour - HOURS_BEFORE_NOW) * HOUR_HEIGHT;
    }
  }

  #onActivityClick({ currentTarget }: JQuery.ClickEvent): void {
    const { dayActivities, allDayActivities } = this.#layout;
    const found = [...dayActivities, ...allDayActivities].find(
      ({ data }) => data.id === currentTarget.dataset.id,
    );
    if (!found) return;
    const { _module: module, id } = found.data;
    app.controller.navigate(buildRoute({ module, id }, { hash: { appendRoot: true } }));
  }

  protected override _dispose(): void {
    const { context } = this;
    super._dispose();
    context.clear();
  }
}

function getLineHeight(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
}
