/*
 * Builds the card that explains the import to the user, as a list of terms with an explanation
 * each. The texts describe rules that are carried out elsewhere, such as matchKey for names,
 * resolveRecords for columns and confirmCsvImport for the preview. Nothing ties them together, so
 * a change to one of those rules needs a change of words here.
 */
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';

/**
 * Shown in this order. The option names in quotes are typed out, not taken from the controls, and
 * have to be kept equal to them by hand.
 */
const terms: readonly (readonly [term: string, explanation: string])[] = [
  [
    ui('Matching'),
    ui(
      'Every row is matched to a file in the folder you have open, using the File name column. Capital letters and folders in the path are ignored. Rows without a matching file are skipped and counted as unmatched. Before anything is saved you see a preview of the first rows.',
    ),
  ],
  [
    ui('Headers'),
    ui(
      'Columns are found by their header name. The header names in the table are the names Ferlane looks for, so rename them to match your file. With "Also accept common header names" on, older names such as Filename or SpecifySource are still understood.',
    ),
  ],
  [
    ui('Column order only'),
    ui(
      'With "Ignore header row" on, the first row of your file is skipped and the columns are read strictly in the order of the table. Use the Example CSV button to get a file in exactly this order.',
    ),
  ],
  [
    ui('Empty cells'),
    ui(
      'An empty cell never removes existing metadata. With "Only fill empty fields", values that are already in Ferlane are kept as well.',
    ),
  ],
  [
    ui('Keywords'),
    ui(
      'Keywords are split with the separator you choose and duplicates are removed. Put the keywords in quotes in your CSV when the separator is also the column delimiter.',
    ),
  ],
  [
    ui('Location'),
    ui(
      'Use one Location column, or add City, Region and Country columns. Without a Location value they are joined as City, Region, Country.',
    ),
  ],
  [
    ui('Yes/no and price'),
    ui(
      'Editorial, Illustration and AI generated accept yes, true, y or 1 as yes; anything else is no. Price must be a number.',
    ),
  ],
  [
    ui('Delimiter and encoding'),
    ui(
      'Detecting automatically works for files from Excel and Numbers. Choose Windows (Excel) if accented letters look wrong after the import.',
    ),
  ],
];

/**
 * Makes a new card at each call and leaves it to the caller to put it into the page.
 */
export function createGuide(): HTMLElement {
  // Each div keeps a term and its explanation together as one group, which a dl allows.
  return element(
    'section',
    { className: 'setting-card wide' },
    element('h2', {}, ui('How the import works')),
    element(
      'dl',
      { className: 'setting-terms' },
      ...terms.map(([term, text]) => element('div', {}, element('dt', {}, term), element('dd', {}, text))),
    ),
  );
}
