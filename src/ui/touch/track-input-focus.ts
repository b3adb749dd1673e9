import $ from 'jquery';
import { app } from '../../framework/app';
import { afterTap } from './after-tap';

/** Milliseconds between checks whether an iPhone's keyboard is still open. */
const POLL_TIME = 100;
/** Milliseconds until the keyboard of an Android tablet is fully open. */
const KEYBOARD_TIME = 1000;

/** Marks the page and the field of an input or dropdown while it has the focus. */
export function trackInputFocus(): void {
  let focused: Element | undefined;

  const leave = (input: Element) => {
    if (focused !== input) return;
    focused = undefined;
    document.body.classList.remove('body--field-onfocus');
    $(input).parents('.field').removeClass('field--onfocus');
  };
  const enter = (input: Element) => {
    if (focused) leave(focused);
    focused = input;
    document.body.classList.add('body--field-onfocus');
    const $fields = $(input).parents('.field');
    if (!$fields.is('.disabled')) $fields.addClass('field--onfocus');
  };
  /** An iPhone's keyboard can close without an event. */
  const watch = (input: Element) => {
    const polling = setInterval(() => {
      if (document.activeElement !== input) leave(input);
      if (focused !== input) clearInterval(polling);
    }, POLL_TIME);
  };

  /** The user may have gone on to another field meanwhile. */
  const show = (input: Element) => {
    if (focused === input) scrollToField(input);
  };

  document.body.addEventListener('focusin', ({ target }) => {
    if (!isInput(target)) return;
    enter(target);
    if (target.matches('select')) return;
    if (app.platform.ios) watch(target);
    if (app.platform.android && app.isTablet) setTimeout(() => afterTap(() => show(target)), KEYBOARD_TIME);
  });
  document.body.addEventListener('focusout', ({ target }) => {
    if (isInput(target)) leave(target);
  });
}

function isInput(target: EventTarget | null): target is Element {
  return target instanceof Element && target.matches('input, select');
}

/** The keyboard of an Android tablet covers its own input, so scroll the input into view. */
function scrollToField(input: Element): void {
  const scroller = input.closest('.scroll');
  const field = input.closest<HTMLElement>('span[sfuuid]');
  if (scroller && field) scroller.scrollTop = field.offsetTop;
}
