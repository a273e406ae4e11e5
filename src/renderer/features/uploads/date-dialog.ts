import { ui } from '../../../shared/ui.ts';
import { element, setText } from '../../runtime/elements.ts';
import { reasonOf } from './entry-texts.ts';

const MINUTE_MS = 60_000;

interface DateDialogOptions {
  id: string;
  title: string;
  submitLabel: string;
  /** Stands between the title and the date. */
  content?: HTMLElement;
  /** The text for a failure that has none of its own. */
  failure: string;
  /** Answers false to keep the dialog open; throws with the reason to show. */
  submit(time: Date): Promise<boolean>;
  onClose?(): void;
}

/** Asks for a moment in the future, and says which day of the week that is. */
export function createDateDialog(options: DateDialogOptions) {
  const { id, title, submitLabel, content, submit } = options;
  const field = element('input', { type: 'datetime-local', id: `${id}-time`, required: true, autofocus: true });
  const weekday = element('span', { 'aria-live': 'polite' });
  const problem = element('p', { className: 'upload-error', role: 'alert', hidden: true });
  const cancel = element('button', { type: 'button', className: 'button' }, ui('Cancel'));
  const save = element('button', { type: 'submit', className: 'button primary' }, submitLabel);
  const form = element(
    'form',
    // The browser would answer in the system's language.
    { method: 'dialog', noValidate: true },
    element('h2', { id: `${id}-title` }, title),
    content,
    element(
      'div',
      { className: 'schedule-time' },
      element('label', { for: field.id }, ui('Upload date and time')),
      field,
      weekday,
    ),
    problem,
    element('footer', {}, cancel, save),
  );
  const dialog = element('dialog', { className: 'upload-dialog', 'aria-labelledby': `${id}-title` }, form);
  document.body.append(dialog);

  const say = (text: string) => {
    setText(problem, text);
    problem.hidden = text === '';
  };
  const showWeekday = () => {
    const time = new Date(field.value);
    setText(weekday, Number.isNaN(time.getTime()) ? '' : ui`Day: ${weekdayOf(time)}`);
  };
  for (const event of ['input', 'change']) field.addEventListener(event, showWeekday);
  cancel.addEventListener('click', () => dialog.close());
  dialog.addEventListener('close', () => options.onClose?.());
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    const time = new Date(field.value);
    if (!(time.getTime() > Date.now())) return say(ui('Choose a future date and time.'));
    save.disabled = true;
    try {
      if (await submit(time)) dialog.close();
    } catch (error) {
      say(reasonOf(error, options.failure));
    } finally {
      save.disabled = false;
    }
  });

  return {
    open(time: Date): void {
      field.min = localMinute(new Date(Date.now() + MINUTE_MS));
      field.value = localMinute(time);
      say('');
      showWeekday();
      dialog.showModal();
    },
  };
}

const weekdayOf = (time: Date): string =>
  time.toLocaleDateString(document.documentElement.lang || 'en', { weekday: 'long' });

/** As such a field takes it: local time to the minute. */
function localMinute(time: Date): string {
  const local = new Date(time.getTime() - time.getTimezoneOffset() * MINUTE_MS);
  return local.toISOString().slice(0, 16);
}
