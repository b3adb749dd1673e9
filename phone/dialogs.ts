import type { Answers } from './stand-in-phone.ts';

interface Dialog {
  message?: string;
  title: string;
  buttonLabels: string[];
  input?: { text: string; isPassword: boolean };
}

interface DialogAnswer {
  /** From 1; 0 when the dialog was closed without a button. */
  button: number;
  text: string;
}

const STYLE = `
  background: canvas; border: 0; border-radius: 14px; box-shadow: 0 8px 40px rgb(0 0 0 / 0.3); color: canvastext;
  font: 16px/1.4 system-ui, sans-serif; max-width: 300px; padding: 20px; white-space: pre-line;
`;

/** The phone's own dialogs. They lie over the page, whatever that looks like. */
export const dialogs: Pick<Answers, 'ActionSheet' | 'Dialogs'> = {
  ActionSheet: {
    async show({ title, buttonLabels, addCancelButtonWithLabel }) {
      const labels = [...buttonLabels, addCancelButtonWithLabel];
      const { button } = await ask({ title, buttonLabels: labels });
      return button || labels.length;
    },
  },
  Dialogs: {
    async alert(message, title, buttonLabel) {
      await ask({ message, title, buttonLabels: [buttonLabel] });
    },
    async confirm(message, title, buttonLabels) {
      const { button } = await ask({ message, title, buttonLabels });
      return button;
    },
    async prompt(message, title, buttonLabels, defaultText, inputStyle) {
      const input = { text: defaultText, isPassword: inputStyle === 3 };
      const { button, text } = await ask({ message, title, buttonLabels, input });
      return { buttonIndex: button, input1: text };
    },
  },
};

function ask({ message = '', title, buttonLabels, input }: Dialog): Promise<DialogAnswer> {
  const dialog = document.createElement('dialog');
  dialog.style.cssText = STYLE;
  dialog.ariaLabel = title || message;
  const form = create('form', { method: 'dialog' });
  const field = create('input', { value: input?.text, type: input?.isPassword ? 'password' : 'text' });
  form.append(create('strong', { textContent: title }), create('p', { textContent: message }));
  if (input) form.append(field);
  form.append(
    ...buttonLabels.map((textContent, index) => create('button', { textContent, value: index + 1 })),
  );
  dialog.append(form);
  document.body.append(dialog);
  dialog.showModal();
  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      dialog.remove();
      resolve({ button: Number(dialog.returnValue), text: field.value });
    });
  });
}

function create<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  members: object,
): HTMLElementTagNameMap[Name] {
  return Object.assign(document.createElement(name), members);
}
