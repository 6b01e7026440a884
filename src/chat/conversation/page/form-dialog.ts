import { html, render, type TemplateResult } from 'lit-html';
import { holdsUnread } from '../../../base/dom/page/read-fields';
import { Dialog } from '../../../shell/ui/page/dialog';

const dialog = new Dialog('ai-dialog-overlay');

interface FormDialog {
  title: string;
  body: TemplateResult;
  /** Gets the form's values by their names. False: the form comes back as it was left. */
  onConfirm: (values: Record<string, string>) => Promise<boolean>;
}

/** A small form. Closing it in any other way than by its button changes nothing. */
export function showFormDialog({ title, body, onConfirm }: FormDialog): void {
  const form = dialog.element.querySelector('form')!;
  form.onsubmit = (event) => {
    event.preventDefault();
    // Enter, pressed twice.
    if (dialog.isLeaving || holdsUnread(form)) return;
    void dialog.closeWhen(onConfirm(Object.fromEntries(new FormData(form)) as Record<string, string>));
  };
  // A new key: fields that the user changed last time start over.
  render(null, form);
  render(
    html`<h2 class="modal-title">${title}</h2>
      <div class="ai-dialog-body">${body}</div>
      <div class="modal-actions">
        <button class="btn" type="button" data-close>取消</button>
        <button class="btn btn-primary">确定</button>
      </div>`,
    form,
  );
  dialog.open();
  form.querySelector<HTMLInputElement>('input:not([type="radio"])')?.select();
}
