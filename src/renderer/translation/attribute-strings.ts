import type { TranslationTable } from '../../shared/translation/table.ts';

/** Tooltips and spoken labels with a name in them. As displayed texts these shapes would take in the user's own words. */
export const attributeStrings: TranslationTable = {
  'Help: {1}': ['Ayuda: {1t}', 'Hulp: {1t}', 'Hilfe: {1t}'],
  'Include {1}': ['Incluir {1}', '{1} opnemen', '{1} einschließen'],
  'Current folder: {1}': ['Carpeta actual: {1}', 'Huidige map: {1}', 'Aktueller Ordner: {1}'],
  'Open {1}': ['Abrir {1}', '{1} openen', '{1} öffnen'],
  'Unable to play {1}': ['No se puede reproducir {1}', 'Kan {1} niet afspelen', '{1} kann nicht abgespielt werden'],
  'Move {1} up': ['Subir {1}', '{1} omhoog verplaatsen', '{1} nach oben verschieben'],
  'Move {1} down': ['Bajar {1}', '{1} omlaag verplaatsen', '{1} nach unten verschieben'],
  'Play {1}': ['Reproducir {1}', 'Afspelen {1}', 'Abspielen {1}'],
  'Pause {1}': ['Pausar {1}', 'Pauzeren {1}', 'Pausieren {1}'],
  'Add {1} to editing queue': ['Añadir {1} a la cola de edición', '{1} aan de bewerkwachtrij toevoegen', '{1} zur Bearbeitungswarteschlange hinzufügen'],
};
