import type { TranslationTable } from '../../shared/translation/table.ts';

/** Key shortcuts. */
export const shortcutStrings: TranslationTable = {
  'Key shortcuts': ['Atajos de teclado', 'Sneltoetsen', 'Tastenkürzel'],
  'Extend or toggle selection left': ['Extender o alternar la selección a la izquierda', 'Selectie naar links uitbreiden of omschakelen', 'Auswahl nach links erweitern oder umschalten'],
  'Asset above from inspector': ['Archivo de arriba desde el inspector', 'Bestand erboven vanuit de inspectie', 'Datei darüber aus dem Inspektor'],
  'Press keys…': ['Pulsa las teclas…', 'Druk op toetsen…', 'Tasten drücken…'],
  'Press a key combination. Press Escape to cancel.': ['Pulsa una combinación de teclas. Pulsa Escape para cancelar.', 'Druk op een toetscombinatie. Druk op Escape om te annuleren.', 'Tastenkombination drücken. Mit Escape abbrechen.'],
  Space: ['Espacio', 'Spatie', 'Leertaste'],
  'At least 6 MP; maximum 60 MB.': ['Al menos 6 MP; máximo 60 MB.', 'Minimaal 6 MP; maximaal 60 MB.', 'Mindestens 6 MP; höchstens 60 MB.'],
  'Photos, AI photos and vectors': ['Fotos, fotos de IA y vectores', 'Foto’s, AI-foto’s en vectoren', 'Fotos, KI-Fotos und Vektoren'],
  '4K:': ['4K:', '4K:', '4K:'],
};
