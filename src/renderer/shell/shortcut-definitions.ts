/*
 * Lists the changeable shortcuts as constant data, from which the types of their ids are derived.
 * `createShortcuts` walks this list to build the bindings, to check an id and to find a binding
 * already taken, so a new entry takes part without further registration. Each id is also the key
 * under which a chosen binding is stored: renaming one loses the user's choice and brings the
 * default back. Defaults must differ from each other and keep the order Mod, Control, Alt, Shift,
 * key, because a press is compared with the whole text.
 */
import { ui } from '../../shared/ui.ts';

/** Every shortcut that the user can change, in the order in which settings list them. */
export const shortcutDefinitions = [
  { id: 'selectAll', label: ui('Select all assets in folder'), group: ui('Selection'), default: 'Mod+A' },
  {
    id: 'selectLeft',
    label: ui('Extend or toggle selection left'),
    group: ui('Selection'),
    default: 'Shift+ArrowLeft',
  },
  {
    id: 'selectRight',
    label: ui('Extend or toggle selection right'),
    group: ui('Selection'),
    default: 'Shift+ArrowRight',
  },
  { id: 'selectUp', label: ui('Extend or toggle selection up'), group: ui('Selection'), default: 'Shift+ArrowUp' },
  {
    id: 'selectDown',
    label: ui('Extend or toggle selection down'),
    group: ui('Selection'),
    default: 'Shift+ArrowDown',
  },
  { id: 'folderPrevious', label: ui('Previous folder'), group: ui('Folders'), default: 'Mod+Shift+W' },
  { id: 'folderNext', label: ui('Next folder'), group: ui('Folders'), default: 'Mod+Shift+S' },
  { id: 'folderParent', label: ui('Parent folder'), group: ui('Folders'), default: 'Mod+Shift+A' },
  { id: 'folderChild', label: ui('First child folder'), group: ui('Folders'), default: 'Mod+Shift+D' },
  { id: 'assetLeft', label: ui('Previous asset'), group: ui('Gallery'), default: 'ArrowLeft' },
  { id: 'assetRight', label: ui('Next asset'), group: ui('Gallery'), default: 'ArrowRight' },
  { id: 'assetUp', label: ui('Asset above'), group: ui('Gallery'), default: 'ArrowUp' },
  { id: 'assetDown', label: ui('Asset below'), group: ui('Gallery'), default: 'ArrowDown' },
  { id: 'inspectorLeft', label: ui('Previous asset from inspector'), group: ui('Gallery'), default: 'Mod+ArrowLeft' },
  { id: 'inspectorRight', label: ui('Next asset from inspector'), group: ui('Gallery'), default: 'Mod+ArrowRight' },
  { id: 'inspectorUp', label: ui('Asset above from inspector'), group: ui('Gallery'), default: 'Mod+ArrowUp' },
  { id: 'inspectorDown', label: ui('Asset below from inspector'), group: ui('Gallery'), default: 'Mod+ArrowDown' },
  { id: 'preview', label: ui('Open or close asset preview'), group: ui('Gallery'), default: 'Space' },
  { id: 'rename', label: ui('Rename file'), group: ui('Gallery'), default: 'F2' },
  { id: 'copyWords', label: ui('Copy all words'), group: ui('Metadata'), default: 'Mod+Shift+C' },
  { id: 'pasteWords', label: ui('Paste copied words'), group: ui('Metadata'), default: 'Mod+Shift+V' },
] as const;

/**
 * The union of the entries' exact types, which `as const` keeps; without it `id` would widen to
 * plain text.
 */
export type ShortcutDefinition = (typeof shortcutDefinitions)[number];
/**
 * A union of literals such as 'selectAll' and 'rename', so a misspelt id fails when types are
 * checked.
 */
export type ShortcutId = ShortcutDefinition['id'];
