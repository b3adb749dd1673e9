import { holdFocus } from '../src/ui/keep-focus.ts';
import { leaveAppFor } from './app-switch.ts';
import type { Answers } from './stand-in-phone.ts';

interface Dialog {
  message?: string;
  /** Shown instead of a message. */
  content?: HTMLElement;
  title: string;
  /** Choices above the buttons, one below the other. */
  choices?: string[];
  buttonLabels: string[];
  /** The last button deletes or discards something. */
  isDestructive?: boolean;
  /** Number of the button that gets the focus: the first, unless set. With 0, none has it. */
  safeButton?: number;
  /** Properties of the text input. */
  input?: Partial<HTMLInputElement>;
}

interface DialogAnswer {
  /** Counted from 1, choices first. 0 if the dialog was closed without a button. */
  button: number;
  text: string;
}

const PASSWORD_STYLE = 3;

/** Each message has its own id, because a dialog can lie over another. */
let questions = 0;

/** The phone's own dialogs. They use the app's styles, so that both look alike in a demonstration. */
export const dialogs: Pick<Answers, 'ActionSheet' | 'Dialogs'> = {
  ActionSheet: {
    async show({ title, buttonLabels, addCancelButtonWithLabel }) {
      const cancel = [addCancelButtonWithLabel];
      const { button } = await ask({ title, choices: buttonLabels, buttonLabels: cancel });
      return button || buttonLabels.length + 1;
    },
  },
  Dialogs: {
    async alert(message, title, buttonLabel) {
      await ask({ message, title, buttonLabels: [buttonLabel] });
    },
    async confirm(message, title, buttonLabels, isDestructive, safeButton) {
      const { button } = await ask({ message, title, buttonLabels, isDestructive, safeButton });
      return button;
    },
    async prompt(message, title, buttonLabels, defaultText, inputStyle) {
      // The text of a password field is hidden, so use the default text as a placeholder.
      const input =
        inputStyle === PASSWORD_STYLE
          ? { type: 'password', placeholder: defaultText }
          : { value: defaultText };
      const { button, text } = await ask({ message, title, buttonLabels, input });
      return { buttonIndex: button, input1: text };
    },
  },
};

/** Shows a dialog until the user closes it. */
export function ask({
  message,
  content,
  title,
  choices = [],
  buttonLabels,
  isDestructive = false,
  safeButton,
  input,
}: Dialog): Promise<DialogAnswer> {
  const dialog = create('dialog', { className: 'popup', ariaLabel: title || message, tabIndex: -1 });
  const form = create('form', { method: 'dialog' });
  const field = create('input', { className: 'popup__input', ariaLabel: message || title, ...input });
  const items = create('div', { className: 'popup__items' });
  const footer = create('footer', { className: 'popup__footer' });
  const buttons = [...choices, ...buttonLabels].map((text, index) => {
    const className = index < choices.length ? 'item' : 'popup__button';
    const onclick = () => dialog.close(String(index + 1));
    return write(create('button', { className, type: 'button', onclick }), text);
  });
  items.append(...buttons.slice(0, choices.length));
  footer.append(...buttons.slice(choices.length));
  const last = buttons.at(-1);
  // The Enter key in the text field presses the form's first submit button.
  if (last) last.type = 'submit';
  if (!choices.length) last?.classList.add('popup__button--main');
  last?.classList.toggle('popup__danger', isDestructive);
  if (title) form.append(write(create('h2', { className: 'popup__title' }), title));
  if (message) {
    const id = `question-${++questions}`;
    form.append(write(create('p', { className: 'popup__message', id }), message));
    if (title) dialog.setAttribute('aria-describedby', id);
  }
  if (content) form.append(content);
  if (input) form.append(field);
  if (choices.length) form.append(items);
  form.append(footer);
  dialog.append(form);
  document.body.append(dialog);
  // Below a phone's dialog, the page keeps its focus.
  const returnFocus = holdFocus();
  dialog.showModal();
  if (safeButton !== undefined) (buttons[safeButton - 1] ?? dialog).focus();
  const answer = new Promise<DialogAnswer>((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      returnFocus();
      resolve({ button: Number(dialog.returnValue), text: field.value });
    });
  });
  return leaveAppFor(() => answer);
}

/** Lets the Back button close the open dialog. As on a phone, the app doesn't hear of it, so this must start first. */
export function closeOnBack(): void {
  // The app closes its own popups, which look the same but lie within its page.
  const findDialog = () => [...document.querySelectorAll<HTMLDialogElement>('body > dialog.popup')].at(-1);
  document.addEventListener('backbutton', (event) => {
    const dialog = findDialog();
    if (!dialog) return;
    event.stopImmediatePropagation();
    dialog.close();
  });
  // The browser's own Back button has already left the entry of the screen, so return to it first.
  let isReturning = false;
  window.addEventListener('popstate', (event) => {
    const dialog = findDialog();
    // A typed address has no state. The app handles it.
    if (!isReturning && !(dialog && event.state)) return;
    event.stopImmediatePropagation();
    if (isReturning) dialog?.close();
    else history.forward();
    isReturning = !isReturning;
  });
}

/** A phone writes each text in the direction of its language. */
function write<Place extends HTMLElement>(place: Place, text: string): Place {
  place.append(create('bdi', { textContent: text }));
  return place;
}

function create<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  members: object,
): HTMLElementTagNameMap[Name] {
  return Object.assign(document.createElement(name), members);
}
