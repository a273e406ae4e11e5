import { expect, test } from 'vitest';
import { translateAttribute, translateText } from './translate-text.ts';

test.each([
  ['es', 'Cancel', 'Cancelar'],
  ['en', 'Cancel', 'Cancel'],
  ['de', 'cancel', 'cancel'],
  ['nl', '3 selected', '3 geselecteerd'],
  ['es', '12 assets · 3 images · 9 video', '12 archivos · 3 imágenes · 9 vídeos'],
  ['de', '40 assets · 24 discovered', '40 Dateien · 24 gefunden'],
  ['es', '1 file will be updated', 'Se actualizará 1 archivo'],
  [
    'nl',
    '3 files will be updated · 1 CSV row has no matching file',
    '3 bestanden worden bijgewerkt · 1 CSV-rij zonder passend bestand',
  ],
  ['de', 'Renamed 3 files.', '3 Dateien wurden umbenannt.'],
  ['es', 'Credentials saved · Cancel', 'Credenciales guardadas · Cancel'],
  ['de', 'Ctrl + Space', 'Ctrl + Leertaste'],
  ['es', 'Delete color group “$& {2}”?', '¿Eliminar el grupo de color “$& {2}”?'],
  ['es', 'Delete color group “Sunset”?', '¿Eliminar el grupo de color “Sunset”?'],
  [
    'es',
    'Metadata CSV saved for all assets · 123RF · 2 unsupported files omitted.',
    'CSV de metadatos guardado para todos los archivos · 123RF · 2 archivos no compatibles omitidos.',
  ],
  ['de', 'AI · 0.01 MB · Needs metadata', 'AI · 0.01 MB · Metadaten erforderlich'],
  ['de', 'First online · 2026-01-05', 'Zuerst online · 05.01.2026'],
  ['es', 'First uploaded · 5/1/26', 'Subido por primera vez · 5/1/26'],
  [
    'es',
    'Photo must be 2–170 MP. Both dimensions must be at least 1200 px.',
    'La foto debe tener entre 2 y 170 MP. Ambas dimensiones deben tener al menos 1200 px.',
  ],
  ['es', 'Shutterstock: Photo must be at least 4 MP.', 'Shutterstock: La foto debe tener al menos 4 MP.'],
  [
    'nl',
    'Shutterstock / Pond5: Use sRGB or Adobe RGB (1998).',
    'Shutterstock / Pond5: Gebruik sRGB of Adobe RGB (1998).',
  ],
  ['es', 'Depositphotos allows at most 4096 MB per video.', 'Depositphotos: permite como máximo 4096 MB por vídeo.'],
  [
    'es',
    'Pond5: This resolution/orientation has a 6 GB maximum.',
    'Pond5: Esta resolución y orientación tienen un máximo de 6 GB.',
  ],
  ['de', '123RF: requires at least 720p.', '123RF erfordert mindestens 720p.'],
  ['es', 'Pond5: Something new.', 'Pond5: Something new.'],
  ['nl', 'Log in before sending a bug report.', 'Meld je aan voor het verzenden van een rapport.'],
  ['de', 'A sentence nobody knows', 'A sentence nobody knows'],
])('%s: %s', (language, english, expected) => {
  expect(translateText(english, language)).toBe(expected);
});

test.each([
  ['es', 'Keywords (at least 6–100)', 'Palabras clave (al menos 6–100)'],
  ['de', 'Getty Images / iStock: Uploaded', 'Getty Images / iStock: Hochgeladen'],
  ['de', 'Pond5: Metadata', 'Pond5: Metadaten'],
  ['es', 'Remove Open sea from library', 'Quitar Open sea de la biblioteca'],
  ['es', 'Include photos for Pond5', 'Incluir fotos para Pond5'],
  ['de', 'Remove asset status filter', 'Filter Dateistatus entfernen'],
])('a tooltip in %s: %s', (language, english, expected) => {
  expect(translateAttribute(english, language)).toBe(expected);
});
