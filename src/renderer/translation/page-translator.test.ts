// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { element, setText } from '../runtime/elements.ts';
import { translatePage } from './page-translator.ts';

/**
 * Mutation observers report in microtasks, which have run by the time a timer fires.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve));

test('the page follows its language and every change; own words, choices and blanks stay', async () => {
  // Set before `translatePage`, which reads the language once at its start.
  document.documentElement.lang = 'nl';
  document.body.innerHTML = `
    <p id="count">  3 selected  </p>
    <p id="plan">Schedule upload</p>
    <select><option>Uploaded</option></select>
    <div translate="no" title="Cancel"><b>Cancel</b></div>
    <ul translate="no"><li>Cancel <i translate="yes">Cancel</i></li></ul>`;
  const find = (selector: string) => document.querySelector<HTMLElement>(selector) as HTMLElement;
  const whenChanged = vi.fn();
  translatePage(whenChanged);
  expect(find('#count').textContent).toBe('  3 geselecteerd  ');

  // The list is marked "no", so its own "Cancel" stays, while the part marked "yes" inside it is
  // translated.
  expect(find('ul').textContent).toBe('Cancel Annuleren');

  // From here on the page is changed after the first pass, so only the observer can bring in these
  // texts.
  setText(find('#count'), '4 selected');
  find('#count').title = 'Cancel';
  // In Dutch the text itself is the English name of something else.
  find('#plan').append(element('i', {}, 'Cancel'));
  find('li').append(element('b', { translate: 'yes' }, 'Paste'));
  await nextTask();
  expect(find('#count').textContent).toBe('4 geselecteerd');
  expect(find('#count').title).toBe('Annuleren');
  expect(find('#plan').textContent).toBe('Plan uploadAnnuleren');
  expect(find('ul').textContent).toBe('Cancel AnnulerenPlakken');

  document.documentElement.lang = 'de';
  await nextTask();
  // Neither the first pass nor the changed texts count as a change of language.
  expect(whenChanged).toHaveBeenCalledOnce();
  expect(find('#count').textContent).toBe('4 ausgewählt');
  expect(find('option').textContent).toBe('Hochgeladen');
  // The option shows German, but its value is still the English word it began with.
  expect((find('option') as HTMLOptionElement).value).toBe('Uploaded');
  expect(find('[translate=no]').outerHTML).toBe('<div translate="no" title="Cancel"><b>Cancel</b></div>');

  document.documentElement.lang = 'en';
  await nextTask();
  // The English comes back from the remembered sources, since the Dutch on the screen could not be
  // turned back reliably.
  expect(find('#plan').textContent).toBe('Schedule uploadCancel');
  expect(find('#count').title).toBe('Cancel');
});
