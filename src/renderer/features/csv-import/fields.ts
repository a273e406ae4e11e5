/*
 * Lists the fields that a CSV column can feed, with the headers that find them and the sample
 * values that show them. resolveRecords uses the aliases when no column has the configured header,
 * buildExampleCsv takes its two data rows from the examples, and the preview takes its row labels
 * from here. Aliases are compared exactly with headers that normalizeHeader has already reduced,
 * “File Name” to “filename”, so one with a capital or a blank would never match.
 */
import { ui } from '../../../shared/ui.ts';

/** One kind of value that a CSV file can bring. */
export interface CsvImportField {
  /**
   * Also the key of the cell in a record's values and the field name in a saved configuration, so
   * renaming one breaks the configurations that mention it.
   */
  id: string;
  /**
   * Set once, when the module is loaded.
   */
  label: string;
  /** The header that is looked for unless the user gives another one. */
  header: string;
  /** Older headers, without capitals, blanks and signs. */
  aliases: readonly string[];
  /**
   * One for each data row of the example file. In a list the parts must be joined by a comma and a
   * blank, because exampleOf replaces exactly that: with “|” as separator, “harbor, sunset, boats”
   * becomes “harbor|sunset|boats”.
   */
  examples: readonly [string, string];
  /**
   * Left out for plain single values, the price among them.
   */
  kind?: 'required' | 'list' | 'boolean';
  /** Only for files that have it in place of a location. */
  isPlacePart?: boolean;
}

/** In the order in which they are offered. */
export const FIELDS: readonly CsvImportField[] = [
  {
    id: 'filename',
    label: ui('File name'),
    header: 'OriginalFilename',
    aliases: ['originalfilename', 'filename', 'file', 'name'],
    examples: ['IMG_0421.jpg', 'IMG_0422.jpg'],
    kind: 'required',
  },
  {
    id: 'title',
    label: ui('Title'),
    header: 'Title',
    aliases: ['title'],
    examples: ['Sunset over the harbor', 'Cyclist on a canal bridge'],
  },
  {
    id: 'description',
    label: ui('Description'),
    header: 'Description',
    aliases: ['description'],
    examples: ['Fishing boats at golden hour', 'A cyclist crossing a bridge in the morning'],
  },
  {
    id: 'keywords',
    label: ui('Keywords'),
    header: 'Keywords',
    aliases: ['keywords'],
    examples: ['harbor, sunset, boats', 'cyclist, bridge, canal'],
    kind: 'list',
  },
  {
    id: 'category',
    label: ui('Category'),
    header: 'Category',
    aliases: ['category', 'category1', 'shutterstockcategory'],
    examples: ['Transportation', 'Sports/Recreation'],
  },
  {
    id: 'category2',
    label: ui('Second category'),
    header: 'Category2',
    aliases: ['category2', 'categorytwo'],
    examples: ['Buildings/Landmarks', 'Buildings/Landmarks'],
  },
  {
    id: 'location',
    label: ui('Location'),
    header: 'Location',
    aliases: ['location'],
    examples: ['Rotterdam, Netherlands', 'Amsterdam, Netherlands'],
  },
  {
    id: 'city',
    label: ui('City'),
    header: 'City',
    aliases: ['city'],
    examples: ['Rotterdam', 'Amsterdam'],
    isPlacePart: true,
  },
  {
    id: 'region',
    label: ui('Region'),
    header: 'Region',
    aliases: ['region'],
    examples: ['South Holland', 'North Holland'],
    isPlacePart: true,
  },
  {
    id: 'country',
    label: ui('Country'),
    header: 'Country',
    aliases: ['country'],
    examples: ['Netherlands', 'Netherlands'],
    isPlacePart: true,
  },
  {
    id: 'camera',
    label: ui('Camera'),
    header: 'SpecifySource',
    aliases: ['specifysource', 'camera', 'cameramodel'],
    examples: ['Canon EOS R5', 'Sony A7 IV'],
  },
  {
    id: 'copyright',
    label: ui('Copyright'),
    header: 'Copyright',
    aliases: ['copyright', 'copyrightowner'],
    examples: ['Tessa Brandvoort', 'Tessa Brandvoort'],
  },
  {
    id: 'creator',
    label: ui('Creator'),
    header: 'Creator',
    aliases: ['creator', 'createdby', 'artist', 'author', 'byline'],
    examples: ['Tessa Brandvoort', 'Tessa Brandvoort'],
  },
  { id: 'price', label: ui('Price'), header: 'Price', aliases: ['price', 'priceamount'], examples: ['25', '25'] },
  {
    id: 'editorial',
    label: ui('Editorial'),
    header: 'Editorial',
    aliases: ['editorial', 'editorialuse'],
    examples: ['no', 'no'],
    kind: 'boolean',
  },
  {
    id: 'illustration',
    label: ui('Illustration'),
    header: 'Illustration',
    aliases: ['illustration'],
    examples: ['no', 'no'],
    kind: 'boolean',
  },
  {
    id: 'aiGenerated',
    label: ui('AI generated'),
    header: 'AIGenerated',
    aliases: ['aigenerated', 'aigeneratedcontent'],
    examples: ['no', 'no'],
    kind: 'boolean',
  },
  {
    id: 'releases',
    label: ui('Releases'),
    header: 'Releases',
    aliases: ['release', 'releases'],
    examples: ['model release', 'none'],
  },
];

/**
 * Takes anything, as an id may come from a saved configuration. The strict comparison finds
 * nothing for a number or for “toString”, which a lookup in a plain object would find as an
 * inherited member.
 */
export const fieldById = (id: unknown): CsvImportField | undefined => FIELDS.find((field) => field.id === id);
