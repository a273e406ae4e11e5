import type { TranslationTable } from '../../shared/translation/table.ts';

/** What each agency asks for. */
export const agencyDetailStrings: TranslationTable = {
  'Agency requirements': ['Requisitos de las agencias', 'Vereisten van bureaus', 'Anforderungen der Agenturen'],
  'AI-generated content': ['Contenido generado con IA', 'AI-gegenereerde inhoud', 'KI-generierte Inhalte'],
  'Not accepted.': ['No se acepta.', 'Niet toegestaan.', 'Nicht akzeptiert.'],
  Package: ['Paquete', 'Pakket', 'Paket'],
  Music: ['Música', 'Muziek', 'Musik'],
  Container: ['Contenedor', 'Container', 'Container'],
  Codec: ['Códec', 'Codec', 'Codec'],
  Format: ['Formato', 'Formaat', 'Format'],
  'Additional file': ['Archivo adicional', 'Aanvullend bestand', 'Zusätzliche Datei'],
  'Source:': ['Fuente:', 'Bron:', 'Quelle:'],
  'Sources:': ['Fuentes:', 'Bronnen:', 'Quellen:'],
  'Dreamstime subcategory': ['Subcategoría de Dreamstime', 'Dreamstime-subcategorie', 'Dreamstime-Unterkategorie'],
  'Ferlane category': ['Categoría de Ferlane', 'Ferlane-categorie', 'Ferlane-Kategorie'],
  'Upload to /video.': ['Subir a /video.', 'Upload naar /video.', 'Nach /video hochladen.'],
  'VideoHive / Envato stock footage': ['Vídeo de archivo de VideoHive / Envato', 'VideoHive / Envato-stockvideo', 'Stockvideo von VideoHive / Envato'],
  'Photo / raster illustration': ['Foto / ilustración rasterizada', 'Foto / rasterillustratie', 'Foto / Rasterillustration'],
  'Encoding attribute': ['Atributo de codificación', 'Coderingskenmerk', 'Kodierungsattribut'],
  'Suggested category pairs': ['Pares de categorías sugeridos', 'Voorgestelde categorieparen', 'Vorgeschlagene Kategoriepaare'],
};
