import type { TranslationTable } from './table.ts';

/** The update window. */
export const updateStrings: TranslationTable = {
  'Update required': ['Actualización necesaria', 'Update vereist', 'Update erforderlich'],
  'Update available': ['Actualización disponible', 'Update beschikbaar', 'Update verfügbar'],
  'A new version of Ferlane is required to continue.': ['Se necesita una nueva versión de Ferlane para continuar.', 'Er is een nieuwe versie van Ferlane nodig om door te gaan.', 'Zum Fortfahren ist eine neue Version von Ferlane erforderlich.'],
  'A new version of Ferlane is available.': ['Hay una nueva versión de Ferlane disponible.', 'Er is een nieuwe versie van Ferlane beschikbaar.', 'Eine neue Version von Ferlane ist verfügbar.'],
  'Installed version:': ['Versión instalada:', 'Geïnstalleerde versie:', 'Installierte Version:'],
  'New version:': ['Nueva versión:', 'Nieuwe versie:', 'Neue Version:'],
  'Download update': ['Descargar actualización', 'Update downloaden', 'Update herunterladen'],
  'Install update': ['Instalar actualización', 'Update installeren', 'Update installieren'],
  'Try again': ['Intentar de nuevo', 'Opnieuw proberen', 'Erneut versuchen'],
  Later: ['Más tarde', 'Later', 'Später'],
  'Quit Ferlane': ['Salir de Ferlane', 'Ferlane afsluiten', 'Ferlane beenden'],
  'Downloading…': ['Descargando…', 'Downloaden…', 'Wird heruntergeladen…'],
  'The update was downloaded and verified.': ['La actualización se descargó y verificó.', 'De update is gedownload en geverifieerd.', 'Das Update wurde heruntergeladen und überprüft.'],
  'Starting the update…': ['Iniciando la actualización…', 'Update starten…', 'Update wird gestartet…'],
  'The disk image has been opened. Drag Ferlane onto the Applications folder, replace the old version, then open Ferlane again.': ['Se abrió la imagen de disco. Arrastra Ferlane a la carpeta Aplicaciones, sustituye la versión anterior y vuelve a abrir Ferlane.', 'Het schijfimage is geopend. Sleep Ferlane naar de map Programma’s, vervang de oude versie en open Ferlane opnieuw.', 'Das Disk-Image wurde geöffnet. Ziehe Ferlane in den Ordner „Programme“, ersetze die alte Version und öffne Ferlane erneut.'],
  'The installer is starting. Ferlane will close.': ['El instalador se está iniciando. Ferlane se cerrará.', 'Het installatieprogramma wordt gestart. Ferlane wordt afgesloten.', 'Das Installationsprogramm wird gestartet. Ferlane wird geschlossen.'],
  'The update has been downloaded. Open it from the folder that was shown.': ['La actualización se descargó. Ábrela desde la carpeta que se ha mostrado.', 'De update is gedownload. Open deze vanuit de map die werd getoond.', 'Das Update wurde heruntergeladen. Öffne es in dem angezeigten Ordner.'],
  'The download failed. Check your internet connection and try again.': ['La descarga falló. Comprueba tu conexión a internet e inténtalo de nuevo.', 'Het downloaden is mislukt. Controleer je internetverbinding en probeer het opnieuw.', 'Der Download ist fehlgeschlagen. Prüfe deine Internetverbindung und versuche es erneut.'],
  'The downloaded file could not be verified. Please try again.': ['No se pudo verificar el archivo descargado. Inténtalo de nuevo.', 'Het gedownloade bestand kon niet worden geverifieerd. Probeer het opnieuw.', 'Die heruntergeladene Datei konnte nicht überprüft werden. Bitte versuche es erneut.'],
  'The update address is not secure, so it was not used.': ['La dirección de la actualización no es segura, por lo que no se ha usado.', 'Het adres van de update is niet veilig en is daarom niet gebruikt.', 'Die Update-Adresse ist nicht sicher und wurde deshalb nicht verwendet.'],
  'The update could not be started. Try again or quit and install it manually.': ['No se pudo iniciar la actualización. Inténtalo de nuevo o cierra Ferlane e instálala manualmente.', 'De update kon niet worden gestart. Probeer het opnieuw of sluit Ferlane af en installeer de update handmatig.', 'Das Update konnte nicht gestartet werden. Versuche es erneut oder beende Ferlane und installiere es manuell.'],
  'Updates cannot be installed automatically on this system.': ['Las actualizaciones no se pueden instalar automáticamente en este sistema.', 'Updates kunnen op dit systeem niet automatisch worden geïnstalleerd.', 'Updates können auf diesem System nicht automatisch installiert werden.'],
};
