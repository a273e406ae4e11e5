/** The Spanish text of each requirement message, without the agencies before it. */
export const spanishRequirements: ReadonlyMap<string, string> = new Map([
  // Photos and vectors
  [
    'A matching JPG/JPEG with the same filename stem is required.',
    'Se requiere un JPG/JPEG correspondiente con el mismo nombre de archivo.',
  ],
  ['Direct image uploads require JPEG.', 'La subida directa de imágenes requiere JPEG.'],
  [
    'Image dimensions are unavailable; the 3 MP minimum cannot be verified.',
    'No se conocen las dimensiones de la imagen; no se puede verificar el mínimo de 3 MP.',
  ],
  ['Image must be at least 3 MP.', 'La imagen debe tener al menos 3 MP.'],
  ['Image exceeds the 1 GB maximum.', 'La imagen supera el máximo de 1 GB.'],
  ['JPEG images must use RGB color.', 'Las imágenes JPEG deben usar color RGB.'],
  [
    'EPS artwork bounds are unavailable, so vector dimensions cannot be verified.',
    'No se conocen los límites de la ilustración EPS; no se pueden verificar las dimensiones del vector.',
  ],
  ['Vector artboard must be 15–65 MP.', 'La mesa de trabajo del vector debe tener entre 15 y 65 MP.'],
  ['EPS artwork bounds must be 4–25 MP.', 'Los límites de la ilustración EPS deben tener entre 4 y 25 MP.'],
  [
    'Pond5 vector submissions require a matching JPEG preview in the EPS package.',
    'Los vectores para Pond5 requieren una vista previa JPEG correspondiente en el paquete EPS.',
  ],
  [
    'EPS illustrations require a matching JPG/JPEG with the same filename in the same folder.',
    'Las ilustraciones EPS requieren un JPG/JPEG correspondiente con el mismo nombre en la misma carpeta.',
  ],
  [
    'The matching JPEG preview dimensions are not available to verify Pond5’s 2000 × 2000 px minimum.',
    'No se conocen las dimensiones de la vista previa JPEG correspondiente para verificar el mínimo de 2000 × 2000 px de Pond5.',
  ],
  [
    'The matching JPEG preview must be at least 2000 × 2000 px for Pond5.',
    'La vista previa JPEG correspondiente debe tener al menos 2000 × 2000 px para Pond5.',
  ],
  [
    'The matching JPEG dimensions are unavailable; verify it is at least 1900 × 2800 px.',
    'No se conocen las dimensiones del JPEG correspondiente; comprueba que tenga al menos 1900 × 2800 px.',
  ],
  [
    'The matching JPEG must be at least 1900 × 2800 px (either orientation).',
    'El JPEG correspondiente debe tener al menos 1900 × 2800 px (en cualquier orientación).',
  ],
  [
    'The matching JPEG color mode is unavailable; verify it is RGB.',
    'No se conoce el modo de color del JPEG correspondiente; comprueba que sea RGB.',
  ],
  ['The matching JPEG must use RGB color.', 'El JPEG correspondiente debe usar color RGB.'],
  [
    'Resolution cannot be verified because pixel dimensions are unavailable.',
    'No se puede verificar la resolución porque no se conocen las dimensiones en píxeles.',
  ],
  [
    'Minimum dimensions of 1200 × 1200 px cannot be verified.',
    'No se pueden verificar las dimensiones mínimas de 1200 × 1200 px.',
  ],
  ['Photo must be at least 4 MP.', 'La foto debe tener al menos 4 MP.'],
  ['Photo must be 2–170 MP.', 'La foto debe tener entre 2 y 170 MP.'],
  ['Photo maximum is 100 MP.', 'La foto puede tener como máximo 100 MP.'],
  ['Photo must be 3–256 MP.', 'La foto debe tener entre 3 y 256 MP.'],
  ['Both dimensions must be at least 1200 px.', 'Ambas dimensiones deben tener al menos 1200 px.'],
  [
    'Image format is unavailable, so compatibility cannot be verified.',
    'No se conoce el formato de la imagen; no se puede verificar la compatibilidad.',
  ],
  ['Accepted photo formats are JPEG, TIFF, and EPS.', 'Los formatos de foto aceptados son JPEG, TIFF y EPS.'],
  [
    'Accepted still-image formats are JPG, TIFF, PNG, and EPS vectors.',
    'Los formatos de imagen fija aceptados son JPG, TIFF, PNG y vectores EPS.',
  ],
  [
    'Getty/iStock requires JPEG for photo submissions; EPS illustrations need a matching JPG/JPEG companion submitted with the EPS.',
    'Getty/iStock requiere JPEG para las fotos; las ilustraciones EPS necesitan un JPG/JPEG correspondiente enviado junto con el EPS.',
  ],
  [
    'Getty/iStock requires JPEG for photo submissions and does not accept SVG vectors.',
    'Getty/iStock requiere JPEG para las fotos y no acepta vectores SVG.',
  ],
  [
    'Vector file exceeds Adobe Stock’s 45 MB upload limit.',
    'El archivo vectorial supera el límite de subida de 45 MB de Adobe Stock.',
  ],
  ['Photo exceeds the 45 MB maximum.', 'La foto supera el máximo de 45 MB.'],
  ['EPS exceeds the 100 MB upload limit.', 'El EPS supera el límite de subida de 100 MB.'],
  ['Photo exceeds the 50 MB JPEG upload limit.', 'La foto supera el límite de subida de 50 MB para JPEG.'],
  ['TIFF exceeds the 4 GB FTPS limit.', 'El TIFF supera el límite de 4 GB por FTPS.'],
  ['SVG vector artwork must use RGB color mode.', 'Las ilustraciones vectoriales SVG deben usar el modo de color RGB.'],
  [
    'CMYK and grayscale are not accepted; use sRGB or Adobe RGB (1998).',
    'No se aceptan CMYK ni escala de grises; usa sRGB o Adobe RGB (1998).',
  ],
  ['Photo submissions must use RGB color space.', 'Las fotos deben usar el espacio de color RGB.'],
  ['Use sRGB or Adobe RGB (1998).', 'Usa sRGB o Adobe RGB (1998).'],
  [
    'Creation date is missing; the supplied iStock requirement asks for a creation date.',
    'Falta la fecha de creación requerida por iStock.',
  ],

  // Videos
  ['Video must be 5–60 seconds.', 'El vídeo debe durar entre 5 y 60 segundos.'],
  [
    'Duration is unavailable; the 5–60 second requirement cannot be verified.',
    'No se conoce la duración; no se puede verificar el requisito de 5 a 60 segundos.',
  ],
  [
    'Use standard 720p, 1080p, 4K, or 8K frame dimensions.',
    'Usa las dimensiones de fotograma estándar de 720p, 1080p, 4K u 8K.',
  ],
  [
    'Video container is unavailable, so compatibility cannot be verified.',
    'No se conoce el contenedor del vídeo; no se puede verificar la compatibilidad.',
  ],
  ['Accepted containers are MOV, MPG, or MP4.', 'Los contenedores aceptados son MOV, MPG o MP4.'],
  ['Accepted containers are QuickTime MOV or MP4.', 'Los contenedores aceptados son QuickTime MOV o MP4.'],
  ['Prepare footage as MOV or MP4.', 'Prepara el vídeo como MOV o MP4.'],
  [
    'Video container is unavailable; VideoHive requires MOV or MP4.',
    'No se conoce el contenedor del vídeo; VideoHive requiere MOV o MP4.',
  ],
  ['VideoHive requires a QuickTime MOV or MP4 container.', 'VideoHive requiere un contenedor QuickTime MOV o MP4.'],
  [
    'Duration is unavailable, so the minimum-length requirement cannot be verified.',
    'No se conoce la duración; no se puede verificar la duración mínima.',
  ],
  ['Clip must be 5–60 seconds.', 'El clip debe durar entre 5 y 60 segundos.'],
  ['Clip must be at least 5 seconds.', 'El clip debe durar al menos 5 segundos.'],
  ['Video exceeds the 3,900 MB maximum.', 'El vídeo supera el máximo de 3900 MB.'],
  ['Video exceeds the 10 GB maximum.', 'El vídeo supera el máximo de 10 GB.'],
  ['Video exceeds the 6 GB maximum.', 'El vídeo supera el máximo de 6 GB.'],
  [
    'The source file already exceeds VideoHive’s 3 GB final ZIP limit.',
    'El archivo original ya supera el límite de 3 GB de VideoHive para el ZIP final.',
  ],
  [
    'Frame rate is unavailable, so compatibility cannot be verified.',
    'No se conoce la frecuencia de fotogramas; no se puede verificar la compatibilidad.',
  ],
  [
    'Frame rate is unavailable; enter the footage’s actual frame rate.',
    'No se conoce la frecuencia de fotogramas; introduce la frecuencia real del vídeo.',
  ],
  ['Getty/iStock video must be 60 fps or lower.', 'Los vídeos para Getty/iStock deben tener 60 fps o menos.'],
  [
    'Video codec is unavailable, so compatibility cannot be verified.',
    'No se conoce el códec de vídeo; no se puede verificar la compatibilidad.',
  ],
  [
    'Video codec is unavailable; VideoHive requires a supported codec.',
    'No se conoce el códec de vídeo; VideoHive requiere un códec compatible.',
  ],
  [
    'Codec is not in the supplied accepted/recommended list.',
    'El códec no está en la lista de códecs aceptados o recomendados.',
  ],
  ['Codec is not in the supplied accepted list.', 'El códec no está en la lista de códecs aceptados.'],
  [
    'Codec is not listed as accepted (Motion JPEG is explicitly not accepted).',
    'El códec no figura como aceptado (Motion JPEG no se acepta expresamente).',
  ],
  ['Use H.264/H.265 or a supported ProRes variant.', 'Usa H.264/H.265 o una variante compatible de ProRes.'],
  ['VideoHive does not accept Motion JPEG.', 'VideoHive no acepta Motion JPEG.'],
  [
    'Use Photo JPEG, Photo PNG + Alpha, H.264, or a supported ProRes variant.',
    'Usa Photo JPEG, Photo PNG + Alpha, H.264 o una variante compatible de ProRes.',
  ],
  ['VideoHive requires at least 1920 × 1080 pixels.', 'VideoHive requiere al menos 1920 × 1080 píxeles.'],
  [
    'This frame size is accepted only at a 1.778 aspect ratio; the asset details do not expose pixel aspect ratio to verify that condition.',
    'Este tamaño solo se acepta con una relación de aspecto de 1,778; los detalles del archivo no permiten verificarla.',
  ],
  [
    'Frame dimensions are not on the supplied supported-resolution list.',
    'Las dimensiones de fotograma no están en la lista de resoluciones compatibles.',
  ],
  [
    'Frame dimensions are not on the supplied supported-size list.',
    'Las dimensiones de fotograma no están en la lista de tamaños compatibles.',
  ],
  [
    'Frame dimensions are unavailable, so supported-size requirements cannot be verified.',
    'No se conocen las dimensiones de fotograma; no se pueden verificar los tamaños compatibles.',
  ],
  [
    'Frame dimensions are unavailable; VideoHive requires at least 1920 × 1080 pixels.',
    'No se conocen las dimensiones de fotograma; VideoHive requiere al menos 1920 × 1080 píxeles.',
  ],
  [
    'Duration is unavailable; VideoHive requires at least 5 seconds of usable footage.',
    'No se conoce la duración; VideoHive requiere al menos 5 segundos de vídeo utilizable.',
  ],
  [
    'VideoHive requires at least 5 seconds of usable footage.',
    'VideoHive requiere al menos 5 segundos de vídeo utilizable.',
  ],
  [
    'Frame rates above 30 fps may be converted to 30 fps by the agency. To reduce potential quality loss, consider converting the asset to 30 fps yourself.',
    'La agencia puede convertir las frecuencias superiores a 30 fps a 30 fps. Para reducir la posible pérdida de calidad, considera convertir el archivo a 30 fps.',
  ],

  // Depositphotos, whose messages follow its name
  ['does not accept AI-generated content.', 'no acepta contenido generado con IA.'],
  ['requires ASF, AVI, DV, FLV, MOV, MPEG/MPG, WMV, or MP4.', 'requiere ASF, AVI, DV, FLV, MOV, MPEG/MPG, WMV o MP4.'],
  [
    'requires JPEG/PNG images or AI/EPS vectors packaged with a preview.',
    'requiere imágenes JPEG/PNG o vectores AI/EPS empaquetados con una vista previa.',
  ],
  [
    'vectors require a matching JPEG or PNG preview.',
    'requiere una vista previa JPEG o PNG correspondiente para los vectores.',
  ],
  [
    'matching JPEG/PNG preview dimensions are unavailable; inspect the asset before uploading.',
    'no se conocen las dimensiones de la vista previa JPEG/PNG correspondiente; revisa el archivo antes de subirlo.',
  ],
  ['requires known image or video dimensions.', 'requiere dimensiones conocidas de la imagen o del vídeo.'],
  ['requires at least 320 × 240 pixels.', 'requiere al menos 320 × 240 píxeles.'],
  ['images require at least 3.8 MP.', 'requiere imágenes de al menos 3,8 MP.'],
  [
    'images and vector previews require RGB color space.',
    'requiere el espacio de color RGB para imágenes y vistas previas de vectores.',
  ],
  ['videos must be 3–60 seconds long.', 'requiere vídeos de entre 3 y 60 segundos.'],
  [
    'requires 23.976, 24, 25, 29.97, 30, 50, 59.93, or 60 FPS.',
    'requiere 23,976; 24; 25; 29,97; 30; 50; 59,93 o 60 FPS.',
  ],
  ['video codec is missing or unsupported.', 'el códec de vídeo falta o no es compatible.'],
]);
