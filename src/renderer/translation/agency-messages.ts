import type { TranslationTable } from '../../shared/translation/table.ts';

/** What 123RF and Storyblocks object to, without the agency's name, which stands for {a}. */
export const agencyMessages: TranslationTable = {
  'allows at most 20 MB per EPS.': ['{a} permite como máximo 20 MB por EPS.', '{a} staat maximaal 20 MB per EPS toe.', '{a} erlaubt höchstens 20 MB pro EPS.'],
  'vectors require a JPG with the same filename next to the EPS.': ['Los vectores de {a} requieren un JPG con el mismo nombre junto al EPS.', '{a}-vectoren vereisen een JPG met dezelfde bestandsnaam naast de EPS.', '{a}-Vektoren erfordern eine JPG mit demselben Dateinamen neben der EPS.'],
  'vector JPG previews must be at least 1600 × 1600 px.': ['Las vistas previas JPG de los vectores de {a} deben medir al menos 1600 × 1600 px.', 'JPG-voorvertoningen van {a}-vectoren moeten minimaal 1600 × 1600 px zijn.', 'JPG-Vorschauen für {a}-Vektoren müssen mindestens 1600 × 1600 px groß sein.'],
  'vectors are delivered as EPS plus a same-name JPG; AI is not accepted on its own.': ['{a} entrega los vectores como EPS más un JPG con el mismo nombre; AI no se acepta por sí solo.', '{a} levert vectoren als EPS plus een JPG met dezelfde naam; AI wordt niet los geaccepteerd.', '{a} liefert Vektoren als EPS plus gleichnamige JPG; AI wird nicht einzeln akzeptiert.'],
  'vectors are delivered as EPS plus a same-name JPG; SVG is not accepted on its own.': ['{a} entrega los vectores como EPS más un JPG con el mismo nombre; SVG no se acepta por sí solo.', '{a} levert vectoren als EPS plus een JPG met dezelfde naam; SVG wordt niet los geaccepteerd.', '{a} liefert Vektoren als EPS plus gleichnamige JPG; SVG wird nicht einzeln akzeptiert.'],
  'accepts PNG only as a secondary file next to a JPG with the same name.': ['{a} solo acepta PNG como archivo secundario junto a un JPG con el mismo nombre.', '{a} accepteert PNG alleen als tweede bestand naast een JPG met dezelfde naam.', '{a} akzeptiert PNG nur als Zweitdatei neben einer gleichnamigen JPG.'],
  'requires JPG images.': ['{a} requiere imágenes JPG.', '{a} vereist JPG-afbeeldingen.', '{a} erfordert JPG-Bilder.'],
  'allows at most 60 MB per image.': ['{a} permite como máximo 60 MB por imagen.', '{a} staat maximaal 60 MB per afbeelding toe.', '{a} erlaubt höchstens 60 MB pro Bild.'],
  'requires known image dimensions.': ['{a} requiere conocer las dimensiones de la imagen.', '{a} vereist bekende afbeeldingsafmetingen.', '{a} erfordert bekannte Bildabmessungen.'],
  'images require at least 6 MP.': ['{a} requiere imágenes de al menos 6 MP.', '{a}-afbeeldingen moeten minimaal 6 MP hebben.', '{a}-Bilder müssen mindestens 6 MP haben.'],
  'requires MOV, WMV, MP4, or AVI.': ['{a} requiere MOV, WMV, MP4 o AVI.', '{a} vereist MOV, WMV, MP4 of AVI.', '{a} erfordert MOV, WMV, MP4 oder AVI.'],
  'allows at most 4 GB per video.': ['{a} permite como máximo 4 GB por vídeo.', '{a} staat maximaal 4 GB per video toe.', '{a} erlaubt höchstens 4 GB pro Video.'],
  'requires known video dimensions.': ['{a} requiere conocer las dimensiones del vídeo.', '{a} vereist bekende videoafmetingen.', '{a} erfordert bekannte Videoabmessungen.'],
  'requires at least 720p.': ['{a} requiere al menos 720p.', '{a} vereist minimaal 720p.', '{a} erfordert mindestens 720p.'],
  'videos must be at most 120 seconds long.': ['{a} requiere vídeos de como máximo 120 segundos.', '{a}-video’s mogen maximaal 120 seconden duren.', '{a}-Videos dürfen höchstens 120 Sekunden lang sein.'],
  'descriptions are limited to 180 characters.': ['{a} limita las descripciones a 180 caracteres.', '{a}-beschrijvingen mogen maximaal 180 tekens hebben.', '{a}-Beschreibungen dürfen höchstens 180 Zeichen haben.'],
  'requires a description.': ['{a} requiere una descripción.', '{a} vereist een beschrijving.', '{a} erfordert eine Beschreibung.'],
  'requires at least 7 keywords.': ['{a} requiere al menos 7 palabras clave.', '{a} vereist minimaal 7 trefwoorden.', '{a} erfordert mindestens 7 Stichwörter.'],
  'requires at least one keyword.': ['{a} requiere al menos una palabra clave.', '{a} vereist minimaal één trefwoord.', '{a} erfordert mindestens ein Stichwort.'],
  'allows at most 50 keywords.': ['{a} permite como máximo 50 palabras clave.', '{a} staat maximaal 50 trefwoorden toe.', '{a} erlaubt höchstens 50 Stichwörter.'],
  'accepts video footage only.': ['{a} solo acepta material de vídeo.', '{a} accepteert alleen videobeeldmateriaal.', '{a} akzeptiert nur Videomaterial.'],
  'requires MOV, MP4, or R3D footage.': ['{a} requiere material MOV, MP4 o R3D.', '{a} vereist beeldmateriaal als MOV, MP4 of R3D.', '{a} erfordert Material als MOV, MP4 oder R3D.'],
  'requires an accepted HD, 4K, or 8K resolution (for example 1920 × 1080 or 3840 × 2160).': ['{a} requiere una resolución HD, 4K u 8K aceptada (por ejemplo, 1920 × 1080 o 3840 × 2160).', '{a} vereist een geaccepteerde HD-, 4K- of 8K-resolutie (bijvoorbeeld 1920 × 1080 of 3840 × 2160).', '{a} erfordert eine akzeptierte HD-, 4K- oder 8K-Auflösung (zum Beispiel 1920 × 1080 oder 3840 × 2160).'],
  'requires HD footage as MOV.': ['{a} requiere el material HD en MOV.', '{a} vereist HD-beeldmateriaal als MOV.', '{a} erfordert HD-Material als MOV.'],
  'requires 8K footage as MP4.': ['{a} requiere el material 8K en MP4.', '{a} vereist 8K-beeldmateriaal als MP4.', '{a} erfordert 8K-Material als MP4.'],
  'allows HD footage up to 4 GB.': ['{a} permite material HD de hasta 4 GB.', '{a} staat HD-beeldmateriaal tot 4 GB toe.', '{a} erlaubt HD-Material bis 4 GB.'],
  'allows 4K footage up to 6 GB.': ['{a} permite material 4K de hasta 6 GB.', '{a} staat 4K-beeldmateriaal tot 6 GB toe.', '{a} erlaubt 4K-Material bis 6 GB.'],
  'requires a known footage duration.': ['{a} requiere conocer la duración del material.', '{a} vereist een bekende duur van het beeldmateriaal.', '{a} erfordert eine bekannte Materialdauer.'],
  'footage must be at most 3 minutes long.': ['{a} requiere material de como máximo 3 minutos.', '{a}-beeldmateriaal mag maximaal 3 minuten duren.', '{a}-Material darf höchstens 3 Minuten lang sein.'],
  'requires 23.98, 24, 25, 29.97, 30, 48, 50, 59.94, or 60 fps.': ['{a} requiere 23,98; 24; 25; 29,97; 30; 48; 50; 59,94 o 60 fps.', '{a} vereist 23,98; 24; 25; 29,97; 30; 48; 50; 59,94 of 60 fps.', '{a} erfordert 23,98; 24; 25; 29,97; 30; 48; 50; 59,94 oder 60 fps.'],
  'video codec is unsupported.': ['{a}: el códec de vídeo no es compatible.', '{a}: de videocodec wordt niet ondersteund.', '{a}: Der Video-Codec wird nicht unterstützt.'],
  'titles must be 16–140 characters.': ['{a} requiere títulos de entre 16 y 140 caracteres.', '{a} vereist titels van 16–140 tekens.', '{a} erfordert Titel mit 16–140 Zeichen.'],
  'requires 6–100 keywords.': ['{a} requiere entre 6 y 100 palabras clave.', '{a} vereist 6–100 trefwoorden.', '{a} erfordert 6–100 Stichwörter.'],
};

/** The same for AmazingAerials. */
export const amazingAerialMessages: TranslationTable = {
  'requires H.264 MP4 videos.': ['{a} requiere vídeos MP4 H.264.', '{a} vereist H.264-MP4-video’s.', '{a} erfordert H.264-MP4-Videos.'],
  'allows videos up to 1 GB.': ['{a} permite vídeos de hasta 1 GB.', '{a} staat video’s tot 1 GB toe.', '{a} erlaubt Videos bis 1 GB.'],
  'requires a known video duration.': ['{a} requiere una duración de vídeo conocida.', '{a} vereist een bekende videoduur.', '{a} erfordert eine bekannte Videodauer.'],
  'videos must be 5 to 60 seconds long.': ['Los vídeos de {a} deben durar entre 5 y 60 segundos.', 'Video’s voor {a} moeten 5 tot 60 seconden duren.', 'Videos für {a} müssen 5 bis 60 Sekunden lang sein.'],
  'videos must be 3840 × 2160 (4K UHD).': ['Los vídeos de {a} deben ser de 3840 × 2160 (4K UHD).', 'Video’s voor {a} moeten 3840 × 2160 (4K UHD) zijn.', 'Videos für {a} müssen 3840 × 2160 (4K UHD) haben.'],
  'requires known video dimensions.': ['{a} requiere dimensiones de vídeo conocidas.', '{a} vereist bekende video-afmetingen.', '{a} erfordert bekannte Videoabmessungen.'],
  'requires the H.264 video codec.': ['{a} requiere el códec de vídeo H.264.', '{a} vereist de videocodec H.264.', '{a} erfordert den Video-Codec H.264.'],
  'requires JPEG photos.': ['{a} requiere fotos JPEG.', '{a} vereist JPEG-foto’s.', '{a} erfordert JPEG-Fotos.'],
  'allows photos up to 45 MB.': ['{a} permite fotos de hasta 45 MB.', '{a} staat foto’s tot 45 MB toe.', '{a} erlaubt Fotos bis 45 MB.'],
  'requires known photo dimensions.': ['{a} requiere dimensiones de foto conocidas.', '{a} vereist bekende fotoafmetingen.', '{a} erfordert bekannte Fotoabmessungen.'],
  'photos must be at least 3000 × 3000 pixels.': ['Las fotos de {a} deben tener al menos 3000 × 3000 píxeles.', 'Foto’s voor {a} moeten minimaal 3000 × 3000 pixels zijn.', 'Fotos für {a} müssen mindestens 3000 × 3000 Pixel groß sein.'],
};

const byAgency = new Map(Object.entries({ '123RF': agencyMessages, Storyblocks: agencyMessages, AmazingAerials: amazingAerialMessages }).map(([agency, messages]) => [agency, new Map(Object.entries(messages))]));

/** An agency's messages, as the inspector's flags look them up. */
export const requirementTexts = (agency: string) => byAgency.get(agency);
