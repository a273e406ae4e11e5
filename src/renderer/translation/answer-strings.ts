import type { TranslationTable } from '../../shared/translation/table.ts';

/** Why the main process could not do what it was asked for. */
export const answerStrings: TranslationTable = {
  // Renames and moves
  'The file extension cannot be changed.': [
    'No se puede cambiar la extensión del archivo.',
    'De bestandsextensie kan niet worden gewijzigd.',
    'Die Dateiendung kann nicht geändert werden.',
  ],
  'A file with this name already exists: {1}': [
    'Ya existe un archivo con este nombre: {1}',
    'Er bestaat al een bestand met deze naam: {1}',
    'Es gibt bereits eine Datei mit diesem Namen: {1}',
  ],
  'Could not check {1}: {2}': [
    'No se pudo comprobar {1}: {2}',
    '{1} kon niet worden gecontroleerd: {2}',
    '{1} konnte nicht geprüft werden: {2}',
  ],
  'The selected assets are already in this folder.': [
    'Los archivos seleccionados ya están en esta carpeta.',
    'De geselecteerde bestanden staan al in deze map.',
    'Die ausgewählten Dateien sind bereits in diesem Ordner.',
  ],
  'Choose one or more assets and a destination folder.': [
    'Elige uno o más archivos y una carpeta de destino.',
    'Kies een of meer bestanden en een doelmap.',
    'Eine oder mehrere Dateien und einen Zielordner wählen.',
  ],
  'The destination already contains files with these names.': [
    'El destino ya contiene archivos con estos nombres.',
    'De doelmap bevat al bestanden met deze namen.',
    'Der Zielordner enthält bereits Dateien mit diesen Namen.',
  ],
  'Move failed: {1}': ['No se pudo mover: {1t}', 'Verplaatsen mislukt: {1t}', 'Verschieben fehlgeschlagen: {1t}'],
  'Move failed and rollback was incomplete: {1}': [
    'No se pudo mover ni deshacer por completo: {1}',
    'Verplaatsen mislukt en niet volledig teruggedraaid: {1}',
    'Verschieben fehlgeschlagen und nicht vollständig rückgängig gemacht: {1}',
  ],
  'The destination folder could not be found.': [
    'No se encontró la carpeta de destino.',
    'De doelmap is niet gevonden.',
    'Der Zielordner wurde nicht gefunden.',
  ],
  'The destination is not a folder.': [
    'El destino no es una carpeta.',
    'De bestemming is geen map.',
    'Das Ziel ist kein Ordner.',
  ],
  'An asset could not be found: {1}': [
    'No se encontró un archivo: {1}',
    'Een bestand is niet gevonden: {1}',
    'Eine Datei wurde nicht gefunden: {1}',
  ],
  'This item is not a file: {1}': [
    'Este elemento no es un archivo: {1}',
    'Dit item is geen bestand: {1}',
    'Dieses Element ist keine Datei: {1}',
  ],
  'Rename failed, no files were changed: {1}': [
    'No se pudo cambiar el nombre; ningún archivo cambió: {1}',
    'Hernoemen mislukt, er zijn geen bestanden gewijzigd: {1}',
    'Umbenennen fehlgeschlagen, keine Datei wurde geändert: {1}',
  ],
  'The starting number must be between 1 and 999,999,999.': [
    'El número inicial debe estar entre 1 y 999.999.999.',
    'Het beginnummer moet tussen 1 en 999.999.999 liggen.',
    'Die Startnummer muss zwischen 1 und 999.999.999 liegen.',
  ],
  'Enter a filename prefix without path separators or filename control characters.': [
    'Introduce un prefijo sin separadores de ruta ni caracteres de control.',
    'Voer een voorvoegsel zonder padscheidingstekens of besturingstekens in.',
    'Ein Präfix ohne Pfadtrenner und Steuerzeichen eingeben.',
  ],
  'Enter a filename suffix without path separators or filename control characters.': [
    'Introduce un sufijo sin separadores de ruta ni caracteres de control.',
    'Voer een achtervoegsel zonder padscheidingstekens of besturingstekens in.',
    'Ein Suffix ohne Pfadtrenner und Steuerzeichen eingeben.',
  ],
  'File not found: {1}': ['Archivo no encontrado: {1}', 'Bestand niet gevonden: {1}', 'Datei nicht gefunden: {1}'],
  'Not a supported media file: {1}': [
    'No es un archivo multimedia compatible: {1}',
    'Geen ondersteund mediabestand: {1}',
    'Keine unterstützte Mediendatei: {1}',
  ],
  'Rename files from one folder at a time.': [
    'Cambia el nombre de archivos de una sola carpeta cada vez.',
    'Hernoem bestanden uit één map tegelijk.',
    'Nur Dateien aus einem Ordner gleichzeitig umbenennen.',
  ],
  'The rename creates duplicate names: {1}': [
    'El cambio crea nombres duplicados: {1}',
    'Het hernoemen levert dubbele namen op: {1}',
    'Das Umbenennen ergibt doppelte Namen: {1}',
  ],
  'The filename pattern creates duplicate names.': [
    'El patrón crea nombres duplicados.',
    'Het naampatroon levert dubbele namen op.',
    'Das Namensmuster ergibt doppelte Namen.',
  ],
  'A target name is already used by another selected file: {1}': [
    'Otro archivo seleccionado ya usa un nombre de destino: {1}',
    'Een nieuwe naam wordt al gebruikt door een ander geselecteerd bestand: {1}',
    'Ein neuer Name wird bereits von einer anderen ausgewählten Datei verwendet: {1}',
  ],
  'Enter a valid filename without folder paths or filename control characters.': [
    'Introduce un nombre de archivo válido, sin rutas ni caracteres de control.',
    'Voer een geldige bestandsnaam zonder mappaden of besturingstekens in.',
    'Einen gültigen Dateinamen ohne Ordnerpfade und Steuerzeichen eingeben.',
  ],
  'Select at least one file to rename.': [
    'Selecciona al menos un archivo para cambiar su nombre.',
    'Selecteer minstens één bestand om te hernoemen.',
    'Mindestens eine Datei zum Umbenennen auswählen.',
  ],
  'Filename must have a name and a simple alphanumeric extension.': [
    'El archivo debe tener un nombre y una extensión alfanumérica simple.',
    'De bestandsnaam moet een naam en een eenvoudige alfanumerieke extensie hebben.',
    'Der Dateiname muss einen Namen und eine einfache alphanumerische Endung haben.',
  ],
  'Use only ASCII letters, numbers, and underscores; remove accents, spaces, dashes, and special characters.': [
    'Usa solo letras ASCII, números y guiones bajos; quita acentos, espacios, guiones y caracteres especiales.',
    'Gebruik alleen ASCII-letters, cijfers en underscores; verwijder accenten, spaties, streepjes en speciale tekens.',
    'Nur ASCII-Buchstaben, Zahlen und Unterstriche verwenden; Akzente, Leerzeichen, Bindestriche und Sonderzeichen entfernen.',
  ],
  'Filename must be 30 characters or fewer, including the extension.': [
    'El nombre del archivo debe tener como máximo 30 caracteres, incluida la extensión.',
    'De bestandsnaam mag hoogstens 30 tekens lang zijn, inclusief de extensie.',
    'Der Dateiname darf mit Endung höchstens 30 Zeichen lang sein.',
  ],
  // Library and metadata
  'Could not check the library database: {1}': [
    'No se pudo comprobar la base de datos de la biblioteca: {1}',
    'De bibliotheekdatabase kon niet worden gecontroleerd: {1}',
    'Die Bibliotheksdatenbank konnte nicht geprüft werden: {1}',
  ],
  'Could not read files in this folder: {1}': [
    'No se pudieron leer los archivos de esta carpeta: {1}',
    'De bestanden in deze map konden niet worden gelezen: {1}',
    'Die Dateien in diesem Ordner konnten nicht gelesen werden: {1}',
  ],
  'The file could not be read.': [
    'No se pudo leer el archivo.',
    'Het bestand kon niet worden gelezen.',
    'Die Datei konnte nicht gelesen werden.',
  ],
  'This color group no longer exists.': [
    'Este grupo de color ya no existe.',
    'Deze kleurgroep bestaat niet meer.',
    'Diese Farbgruppe gibt es nicht mehr.',
  ],
  'Metadata could not be saved to the database.': [
    'No se pudieron guardar los metadatos en la base de datos.',
    'Metagegevens konden niet in de database worden opgeslagen.',
    'Metadaten konnten nicht in der Datenbank gespeichert werden.',
  ],
  'Could not update the saved file details.': [
    'No se pudieron actualizar los datos guardados del archivo.',
    'De opgeslagen bestandsgegevens konden niet worden bijgewerkt.',
    'Die gespeicherten Dateiangaben konnten nicht aktualisiert werden.',
  ],
  'Embedded metadata writing is supported for image assets only.': [
    'Solo se pueden escribir metadatos dentro de archivos de imagen.',
    'Metagegevens kunnen alleen in afbeeldingsbestanden worden geschreven.',
    'Metadaten können nur in Bilddateien geschrieben werden.',
  ],
  'This SVG file is damaged: its UTF-16 text ends in half a character.': [
    'Este archivo SVG está dañado: su texto UTF-16 termina a mitad de un carácter.',
    'Dit SVG-bestand is beschadigd: de UTF-16-tekst eindigt halverwege een teken.',
    'Diese SVG-Datei ist beschädigt: Ihr UTF-16-Text endet mitten in einem Zeichen.',
  ],
  'This SVG file is not valid UTF-8. Save it as UTF-8 in your vector editor and try again.': [
    'Este archivo SVG no es UTF-8 válido. Guárdalo como UTF-8 en tu editor vectorial e inténtalo de nuevo.',
    'Dit SVG-bestand is geen geldige UTF-8. Sla het als UTF-8 op in je vectorprogramma en probeer het opnieuw.',
    'Diese SVG-Datei ist kein gültiges UTF-8. Im Vektorprogramm als UTF-8 speichern und erneut versuchen.',
  ],
  'SVG metadata writing supports UTF-8 and UTF-16 XML encodings; this file declares {1}.': [
    'Solo se pueden escribir metadatos en SVG con codificación UTF-8 o UTF-16; este archivo declara {1}.',
    'Metagegevens kunnen alleen in SVG-bestanden met UTF-8 of UTF-16 worden geschreven; dit bestand vermeldt {1}.',
    'Metadaten können nur in SVG-Dateien mit UTF-8 oder UTF-16 geschrieben werden; diese Datei nennt {1}.',
  ],
  'Could not find the root <svg> element to attach metadata.': [
    'No se encontró el elemento raíz <svg> para añadir los metadatos.',
    'Het hoofdelement <svg> voor de metagegevens is niet gevonden.',
    'Das Wurzelelement <svg> für die Metadaten wurde nicht gefunden.',
  ],
  'ExifTool ended before the file was written. Try again.': [
    'ExifTool terminó antes de escribir el archivo. Inténtalo de nuevo.',
    'ExifTool is gestopt voordat het bestand was geschreven. Probeer het opnieuw.',
    'ExifTool wurde beendet, bevor die Datei geschrieben war. Erneut versuchen.',
  ],
  'The video file is unavailable.': [
    'El archivo de vídeo no está disponible.',
    'Het videobestand is niet beschikbaar.',
    'Die Videodatei ist nicht verfügbar.',
  ],
  'A supported video file is required.': [
    'Se requiere un archivo de vídeo compatible.',
    'Een ondersteund videobestand is vereist.',
    'Eine unterstützte Videodatei ist erforderlich.',
  ],
  'FFmpeg created an empty playback copy.': [
    'FFmpeg creó una copia de reproducción vacía.',
    'FFmpeg heeft een lege weergavekopie gemaakt.',
    'FFmpeg hat eine leere Wiedergabekopie erstellt.',
  ],
  'Could not start FFmpeg ({1}): {2}': [
    'No se pudo iniciar FFmpeg ({1}): {2}',
    'FFmpeg kon niet worden gestart ({1}): {2}',
    'FFmpeg konnte nicht gestartet werden ({1}): {2}',
  ],
  // Metadata written by the server
  'This preview cannot fit within 4 MB, even at a reduced resolution.': [
    'Esta vista previa no cabe en 4 MB, ni siquiera con menor resolución.',
    'Dit voorbeeld past niet in 4 MB, ook niet met een lagere resolutie.',
    'Diese Vorschau passt auch mit kleinerer Auflösung nicht in 4 MB.',
  ],
  'Log in before generating metadata.': [
    'Inicia sesión antes de generar metadatos.',
    'Meld je aan voordat je metagegevens genereert.',
    'Vor dem Erzeugen von Metadaten anmelden.',
  ],
  'Log in before completing metadata generation.': [
    'Inicia sesión para terminar la generación de metadatos.',
    'Meld je aan om het genereren van metagegevens af te ronden.',
    'Zum Abschluss der Metadatenerzeugung anmelden.',
  ],
  'Log in before loading generation prices.': [
    'Inicia sesión para cargar los precios de la generación.',
    'Meld je aan om de prijzen voor het genereren te laden.',
    'Zum Laden der Preise für die Erzeugung anmelden.',
  ],
  'Account changed while loading generation prices.': [
    'La cuenta cambió mientras se cargaban los precios.',
    'Het account is gewijzigd tijdens het laden van de prijzen.',
    'Das Konto hat sich beim Laden der Preise geändert.',
  ],
  'Generation pricing is unavailable.': [
    'Los precios de la generación no están disponibles.',
    'De prijzen voor het genereren zijn niet beschikbaar.',
    'Die Preise für die Erzeugung sind nicht verfügbar.',
  ],
  'Pending operation changed before local history could be recorded.': [
    'La operación pendiente cambió antes de guardarse en el historial local.',
    'De lopende bewerking is gewijzigd voordat de lokale geschiedenis was opgeslagen.',
    'Der laufende Vorgang hat sich geändert, bevor er im lokalen Verlauf stand.',
  ],
  'Batch stopped: {1}': ['Grupo detenido: {1t}', 'Groep gestopt: {1t}', 'Gruppe angehalten: {1t}'],
  'An available asset is required.': [
    'Se requiere un archivo disponible.',
    'Een beschikbaar bestand is vereist.',
    'Eine verfügbare Datei ist erforderlich.',
  ],
  'AI previews exceed the 12 MB upload limit. Choose fewer video stills.': [
    'Las vistas previas para la IA superan el límite de 12 MB. Elige menos fotogramas de vídeo.',
    'De voorbeelden voor de AI zijn groter dan de limiet van 12 MB. Kies minder videostills.',
    'Die Vorschaubilder für die KI überschreiten die Grenze von 12 MB. Weniger Videostandbilder wählen.',
  ],
  'Pending generation state could not be read. Restore it before retrying.': [
    'No se pudo leer el estado de la generación pendiente. Restáuralo antes de reintentar.',
    'De status van de lopende generatie kon niet worden gelezen. Herstel die voordat je het opnieuw probeert.',
    'Der Stand der laufenden Erzeugung konnte nicht gelesen werden. Vor einem neuen Versuch wiederherstellen.',
  ],
  'The original pending request snapshot is missing. Recover this operation before resubmitting.': [
    'Falta la copia de la solicitud pendiente original. Recupera esta operación antes de enviarla de nuevo.',
    'De kopie van de oorspronkelijke aanvraag ontbreekt. Herstel deze bewerking voordat je haar opnieuw verstuurt.',
    'Die Kopie der ursprünglichen Anfrage fehlt. Diesen Vorgang vor dem erneuten Senden wiederherstellen.',
  ],
  'Multiple pending operations match this asset. Resolve them before generating again.': [
    'Varias operaciones pendientes corresponden a este archivo. Resuélvelas antes de generar de nuevo.',
    'Meerdere lopende bewerkingen horen bij dit bestand. Rond ze af voordat je opnieuw genereert.',
    'Mehrere laufende Vorgänge gehören zu dieser Datei. Vor einer neuen Erzeugung abschließen.',
  ],
  'Local database unavailable': [
    'Base de datos local no disponible',
    'Lokale database niet beschikbaar',
    'Lokale Datenbank nicht verfügbar',
  ],
  'Your generation is still queued or processing. Retry to reconnect without another charge.': [
    'Tu generación sigue en cola o en proceso. Reintenta para reconectar sin otro cargo.',
    'Je generatie staat nog in de wachtrij of wordt verwerkt. Probeer opnieuw om zonder extra kosten verbinding te maken.',
    'Die Erzeugung wartet noch oder läuft. Ein neuer Versuch verbindet ohne weitere Kosten.',
  ],
  'Invalid batch status response. Retry to reconnect to your jobs.': [
    'Respuesta de estado no válida. Reintenta para volver a conectar con tus trabajos.',
    'Ongeldig antwoord over de status. Probeer opnieuw om weer verbinding met je taken te maken.',
    'Ungültige Antwort zum Stand. Ein neuer Versuch verbindet wieder mit den Aufträgen.',
  ],
  'Incomplete batch status response. Retry to reconnect to your jobs.': [
    'Respuesta de estado incompleta. Reintenta para volver a conectar con tus trabajos.',
    'Onvolledig antwoord over de status. Probeer opnieuw om weer verbinding met je taken te maken.',
    'Unvollständige Antwort zum Stand. Ein neuer Versuch verbindet wieder mit den Aufträgen.',
  ],
  'Could not extract video frame {1}.': [
    'No se pudo extraer el fotograma {1} del vídeo.',
    'Videobeeld {1} kon niet worden uitgelezen.',
    'Videobild {1} konnte nicht gelesen werden.',
  ],
  'Could not prepare an image for AI analysis.': [
    'No se pudo preparar una imagen para el análisis con IA.',
    'Er kon geen afbeelding voor de AI-analyse worden gemaakt.',
    'Für die KI-Analyse konnte kein Bild vorbereitet werden.',
  ],
  'Video duration is unavailable; the video cannot be sampled.': [
    'No se conoce la duración del vídeo; no se pueden tomar fotogramas.',
    'De duur van de video is onbekend; er kunnen geen stills worden genomen.',
    'Die Dauer des Videos ist unbekannt; es können keine Standbilder entnommen werden.',
  ],
  // Ferlane Insights
  'Ferlane database is unavailable.': [
    'La base de datos de Ferlane no está disponible.',
    'De Ferlane-database is niet beschikbaar.',
    'Die Ferlane-Datenbank ist nicht verfügbar.',
  ],
  'The folder to check is invalid.': [
    'La carpeta que comprobar no es válida.',
    'De te controleren map is ongeldig.',
    'Der zu prüfende Ordner ist ungültig.',
  ],
  'Choose a Ferlane Insights SQLite database first.': [
    'Elige primero una base de datos SQLite de Ferlane Insights.',
    'Kies eerst een SQLite-database van Ferlane Insights.',
    'Zuerst eine SQLite-Datenbank von Ferlane Insights wählen.',
  ],
  'The current folder asset list is invalid or too large to import.': [
    'La lista de archivos de la carpeta actual no es válida o es demasiado grande para importar.',
    'De bestandenlijst van de huidige map is ongeldig of te groot om te importeren.',
    'Die Dateiliste des aktuellen Ordners ist ungültig oder zu groß für den Import.',
  ],
  'Could not open this database read-only: {1}': [
    'No se pudo abrir esta base de datos en modo de solo lectura: {1}',
    'Deze database kon niet alleen-lezen worden geopend: {1}',
    'Diese Datenbank konnte nicht schreibgeschützt geöffnet werden: {1}',
  ],
  'Could not open the Ferlane Insights database read-only. {1}': [
    'No se pudo abrir la base de datos de Ferlane Insights en modo de solo lectura. {1t}',
    'De database van Ferlane Insights kon niet alleen-lezen worden geopend. {1t}',
    'Die Datenbank von Ferlane Insights konnte nicht schreibgeschützt geöffnet werden. {1t}',
  ],
  'No database was found.': [
    'No se encontró ninguna base de datos.',
    'Er is geen database gevonden.',
    'Es wurde keine Datenbank gefunden.',
  ],
  'The Ferlane Insights assets table is missing required columns: {1}.': [
    'A la tabla de archivos de Ferlane Insights le faltan columnas obligatorias: {1}.',
    'In de bestandentabel van Ferlane Insights ontbreken verplichte kolommen: {1}.',
    'Der Dateitabelle von Ferlane Insights fehlen erforderliche Spalten: {1}.',
  ],
  'Could not read the Ferlane Insights assets table: {1}': [
    'No se pudo leer la tabla de archivos de Ferlane Insights: {1t}',
    'De bestandentabel van Ferlane Insights kon niet worden gelezen: {1t}',
    'Die Dateitabelle von Ferlane Insights konnte nicht gelesen werden: {1t}',
  ],
  'The Insights agency_submissions table is missing {1}.': [
    'A la tabla agency_submissions de Insights le falta {1}.',
    'In de Insights-tabel agency_submissions ontbreekt {1}.',
    'Der Insights-Tabelle agency_submissions fehlt {1}.',
  ],
  // Keywords
  'Embedding cache is incomplete ({1}/{2}).': [
    'La caché de palabras clave está incompleta ({1}/{2}).',
    'De trefwoordcache is onvolledig ({1}/{2}).',
    'Der Stichwortspeicher ist unvollständig ({1}/{2}).',
  ],
  'Keyword suggestions are not ready until the local library cache is built.': [
    'Las sugerencias estarán listas cuando se haya creado la caché local.',
    'Trefwoordsuggesties zijn gereed zodra de lokale cache is gemaakt.',
    'Stichwortvorschläge sind bereit, sobald der lokale Zwischenspeicher aufgebaut ist.',
  ],
  'The Getty dictionary stopped unexpectedly. Please try again.': [
    'El diccionario de Getty se detuvo inesperadamente. Inténtalo de nuevo.',
    'Het Getty-woordenboek is onverwacht gestopt. Probeer het opnieuw.',
    'Das Getty-Wörterbuch wurde unerwartet beendet. Bitte erneut versuchen.',
  ],
  'The Getty dictionary did not answer within {1} seconds. Please try again.': [
    'El diccionario de Getty no respondió en {1} segundos. Inténtalo de nuevo.',
    'Het Getty-woordenboek antwoordde niet binnen {1} seconden. Probeer het opnieuw.',
    'Das Getty-Wörterbuch hat nicht innerhalb von {1} Sekunden geantwortet. Bitte erneut versuchen.',
  ],
  'Keyword analytics or the local model is unavailable.': [
    'Las estadísticas de palabras clave o el modelo local no están disponibles.',
    'De trefwoordstatistieken of het lokale model zijn niet beschikbaar.',
    'Die Stichwortstatistik oder das lokale Modell ist nicht verfügbar.',
  ],
  // Uploads and reports
  '{1} accepted only {2} of {3} bytes on the FTP data channel.': [
    '{1} solo aceptó {2} de {3} bytes en el canal de datos FTP.',
    '{1} accepteerde slechts {2} van {3} bytes op het FTP-datakanaal.',
    '{1} hat auf dem FTP-Datenkanal nur {2} von {3} Bytes angenommen.',
  ],
  'Remote size verification failed ({1} of {2} bytes).': [
    'Falló la comprobación del tamaño en el servidor ({1} de {2} bytes).',
    'De controle van de grootte op de server is mislukt ({1} van {2} bytes).',
    'Die Größenprüfung auf dem Server ist fehlgeschlagen ({1} von {2} Bytes).',
  ],
  'Final remote file size did not match the source file.': [
    'El tamaño final en el servidor no coincidió con el del archivo original.',
    'De uiteindelijke grootte op de server kwam niet overeen met het bronbestand.',
    'Die Größe auf dem Server stimmte am Ende nicht mit der Quelldatei überein.',
  ],
  'Describe the problem before sending the report.': [
    'Describe el problema antes de enviar el informe.',
    'Beschrijf het probleem voordat je het rapport verzendt.',
    'Vor dem Senden des Berichts das Problem beschreiben.',
  ],
  'The message is too long.': [
    'El mensaje es demasiado largo.',
    'Het bericht is te lang.',
    'Die Nachricht ist zu lang.',
  ],
  'Location (country)': ['Ubicación (país)', 'Locatie (land)', 'Ort (Land)'],
};
