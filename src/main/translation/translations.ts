import type { TranslationTable } from '../../shared/translation/table.ts';

/** The texts that the main process shows itself, in menus and dialogs. */
export const translations: TranslationTable = {
  // Application menu
  File: ['Archivo', 'Bestand', 'Datei'],
  Edit: ['Editar', 'Bewerken', 'Bearbeiten'],
  View: ['Ver', 'Weergave', 'Ansicht'],
  'About Ferlane': ['Acerca de Ferlane', 'Over Ferlane', 'Über Ferlane'],
  'Quit Ferlane': ['Salir de Ferlane', 'Ferlane afsluiten', 'Ferlane beenden'],
  'Close window': ['Cerrar ventana', 'Venster sluiten', 'Fenster schließen'],
  Undo: ['Deshacer', 'Ongedaan maken', 'Rückgängig'],
  Redo: ['Rehacer', 'Opnieuw uitvoeren', 'Wiederholen'],
  Cut: ['Cortar', 'Knippen', 'Ausschneiden'],
  Copy: ['Copiar', 'Kopiëren', 'Kopieren'],
  Paste: ['Pegar', 'Plakken', 'Einfügen'],
  Reload: ['Recargar', 'Opnieuw laden', 'Neu laden'],
  'Toggle Developer Tools': ['Mostrar u ocultar herramientas de desarrollo', 'Ontwikkelaarstools tonen of verbergen', 'Entwicklerwerkzeuge ein- oder ausblenden'],
  'Toggle full screen': ['Activar o desactivar pantalla completa', 'Volledig scherm in- of uitschakelen', 'Vollbild ein- oder ausschalten'],
  'Open asset folder…': ['Abrir carpeta de archivos…', 'Bestandsmap openen…', 'Dateiordner öffnen…'],

  'This database was created by a newer version of Ferlane (schema version {1#}; this version supports up to {2#}). Update Ferlane to open it. The database has not been changed.': ['Esta base de datos la creó una versión más reciente de Ferlane (versión de esquema {1}; esta versión admite hasta la {2}). Actualiza Ferlane para abrirla. La base de datos no se ha modificado.', 'Deze database is gemaakt door een nieuwere versie van Ferlane (schemaversie {1}; deze versie ondersteunt tot en met {2}). Werk Ferlane bij om hem te openen. De database is niet gewijzigd.', 'Diese Datenbank stammt von einer neueren Version von Ferlane (Schemaversion {1}; diese Version kennt sie bis {2}). Aktualisiere Ferlane, um sie zu öffnen. Die Datenbank wurde nicht verändert.'],

  // Quitting while work is running
  Cancel: ['Cancelar', 'Annuleren', 'Abbrechen'],
  'Quit anyway': ['Salir de todos modos', 'Toch afsluiten', 'Trotzdem beenden'],
  'Quit Ferlane?': ['¿Salir de Ferlane?', 'Ferlane afsluiten?', 'Ferlane beenden?'],
  'An upload or metadata generation is still running and will be interrupted.': ['Todavía hay una subida o una generación de metadatos en curso y se interrumpirá.', 'Er wordt nog geüpload of er worden nog metadata gegenereerd. Dit wordt onderbroken.', 'Ein Upload oder eine Metadaten-Generierung läuft noch und wird unterbrochen.'],

  'Still writing 1 file to “{1}”.': ['Todavía se está escribiendo 1 archivo en «{1}».', 'Er wordt nog 1 bestand geschreven naar ‘{1}’.', 'In „{1}“ wird noch 1 Datei geschrieben.'],
  'Still writing {1#} files to “{2}”.': ['Todavía se están escribiendo {1} archivos en «{2}».', 'Er worden nog {1} bestanden geschreven naar ‘{2}’.', 'In „{2}“ werden noch {1} Dateien geschrieben.'],
  'Ferlane ends as soon as they are done. If you quit now, they get their words with the next start.': ['Ferlane se cerrará en cuanto termine. Si sales ahora, recibirán sus textos la próxima vez que lo abras.', 'Ferlane sluit zodra dit klaar is. Als je nu afsluit, krijgen ze hun teksten bij de volgende start.', 'Ferlane endet, sobald das fertig ist. Beim sofortigen Beenden bekommen sie ihre Texte mit dem nächsten Start.'],
  'Quit now': ['Salir ahora', 'Nu afsluiten', 'Jetzt beenden'],

  'Some of your changes could not be saved.': ['Algunos de tus cambios no se pudieron guardar.', 'Sommige wijzigingen konden niet worden opgeslagen.', 'Einige Ihrer Änderungen konnten nicht gespeichert werden.'],
  'Solve the problem, for example by freeing disk space, then try again. If you quit now, these changes are lost:': ['Soluciona el problema, por ejemplo liberando espacio en disco, y vuelve a intentarlo. Si sales ahora, se perderán estos cambios:', 'Los het probleem op, bijvoorbeeld door schijfruimte vrij te maken, en probeer het opnieuw. Als je nu afsluit, gaan deze wijzigingen verloren:', 'Beheben Sie das Problem, zum Beispiel indem Sie Speicherplatz freigeben, und versuchen Sie es erneut. Wenn Sie jetzt beenden, gehen diese Änderungen verloren:'],
  'Try again': ['Intentar de nuevo', 'Opnieuw proberen', 'Erneut versuchen'],

  // An interrupted metadata write
  'Recover interrupted metadata write': ['Recuperar una escritura de metadatos interrumpida', 'Onderbroken schrijven van metadata herstellen', 'Unterbrochenes Schreiben von Metadaten wiederherstellen'],
  'A metadata temporary file already exists.': ['Ya existe un archivo temporal de metadatos.', 'Er bestaat al een tijdelijk metadatabestand.', 'Es ist bereits eine temporäre Metadatendatei vorhanden.'],
  'Preserve temporary file and retry': ['Conservar el archivo temporal y reintentar', 'Tijdelijk bestand bewaren en opnieuw proberen', 'Temporäre Datei behalten und erneut versuchen'],
  'The temporary file will be preserved at:': ['El archivo temporal se conservará en:', 'Het tijdelijke bestand wordt bewaard in:', 'Die temporäre Datei wird hier aufbewahrt:'],
  'Close other applications that may be writing this image before continuing. Ferlane cannot confirm who created this temporary file.': ['Antes de continuar, cierra otras aplicaciones que puedan estar escribiendo en esta imagen. Ferlane no puede confirmar quién creó este archivo temporal.', 'Sluit andere programma’s die mogelijk naar deze afbeelding schrijven voordat je doorgaat. Ferlane kan niet nagaan wie dit tijdelijke bestand heeft gemaakt.', 'Schließen Sie vor dem Fortfahren andere Programme, die möglicherweise in dieses Bild schreiben. Ferlane kann nicht feststellen, wer diese temporäre Datei erstellt hat.'],
  'The original image will be kept, and saving its existing metadata will be retried once. No new AI generation is requested.': ['La imagen original se conservará y se intentará guardar sus metadatos existentes una vez más. No se solicita ninguna nueva generación con IA.', 'De oorspronkelijke afbeelding blijft behouden en het opslaan van de bestaande metadata wordt één keer opnieuw geprobeerd. Er wordt geen nieuwe AI-generatie aangevraagd.', 'Das Originalbild bleibt erhalten, und das Speichern seiner vorhandenen Metadaten wird einmal wiederholt. Es wird keine neue KI-Generierung angefordert.'],

  // A file that the library knows from another place
  'Duplicate asset found': ['Archivo duplicado encontrado', 'Dubbel bestand gevonden', 'Doppelte Datei gefunden'],
  'Existing record:': ['Registro existente:', 'Bestaande vermelding:', 'Vorhandener Eintrag:'],
  'New location:': ['Nueva ubicación:', 'Nieuwe locatie:', 'Neuer Speicherort:'],
  'Which metadata should the app retain for the matched asset?': ['¿Qué metadatos debe conservar la aplicación para el archivo coincidente?', 'Welke metadata moet de app voor het overeenkomende bestand behouden?', 'Welche Metadaten soll die App für die übereinstimmende Datei behalten?'],
  'Keep existing metadata': ['Conservar los metadatos existentes', 'Bestaande metadata behouden', 'Vorhandene Metadaten behalten'],
  'Use metadata from new location': ['Usar los metadatos de la nueva ubicación', 'Metadata van de nieuwe locatie gebruiken', 'Metadaten vom neuen Speicherort verwenden'],
  'Keep both separate': ['Ambos por separado', 'Beide gescheiden houden', 'Beide getrennt behalten'],
  'Use this option for all remaining matches in this scan': ['Usar esta opción para las demás coincidencias de este análisis', 'Deze optie gebruiken voor alle overige overeenkomsten in deze scan', 'Diese Option für alle weiteren Übereinstimmungen dieses Scans verwenden'],
  'Matching items in this batch:': ['Elementos coincidentes en este lote:', 'Overeenkomende items in deze reeks:', 'Übereinstimmende Elemente in diesem Durchgang:'],

  // Saving exports
  'Export previous upload CSVs': ['Exportar los CSV de subidas anteriores', 'CSV’s van eerdere uploads exporteren', 'CSV-Dateien früherer Uploads exportieren'],
  'Export metadata CSV': ['Exportar CSV de metadatos', 'CSV met metadata exporteren', 'Metadaten-CSV exportieren'],
  'ZIP archive': ['Archivo ZIP', 'ZIP-archief', 'ZIP-Archiv'],
  'CSV spreadsheet': ['Hoja de cálculo CSV', 'CSV-spreadsheet', 'CSV-Tabelle'],

  // The first start after the upgrade from the former version
  'Your library is being taken over from the former version.': ['Se está importando tu biblioteca de la versión anterior.', 'Je bibliotheek wordt overgenomen uit de vorige versie.', 'Ihre Bibliothek wird aus der früheren Version übernommen.'],
  'This can take some minutes. Ferlane opens as soon as it is done.': ['Puede tardar unos minutos. Ferlane se abrirá en cuanto termine.', 'Dit kan enkele minuten duren. Ferlane opent zodra het klaar is.', 'Das kann einige Minuten dauern. Ferlane öffnet sich, sobald es fertig ist.'],

  // A start that failed
  'Ferlane could not start': ['Ferlane no se pudo iniciar', 'Ferlane kon niet worden gestart', 'Ferlane konnte nicht gestartet werden'],
  'The app could not initialize its local database or complete startup.': ['La aplicación no pudo inicializar su base de datos local o completar el inicio.', 'De app kon de lokale database niet initialiseren of het opstarten niet voltooien.', 'Die App konnte ihre lokale Datenbank nicht initialisieren oder den Start nicht abschließen.'],
  'Database:': ['Base de datos:', 'Database:', 'Datenbank:'],
  'Error:': ['Error:', 'Fout:', 'Fehler:'],
  'Available disk space:': ['Espacio disponible en disco:', 'Beschikbare schijfruimte:', 'Verfügbarer Speicherplatz:'],
  'Disk space is low. Free some space and restart Ferlane.': ['Queda poco espacio en disco. Libera espacio y reinicia Ferlane.', 'Er is weinig schijfruimte. Maak ruimte vrij en start Ferlane opnieuw.', 'Der Speicherplatz ist knapp. Geben Sie Speicherplatz frei und starten Sie Ferlane neu.'],
  'Check that the database folder is writable and the disk has free space. Existing database files have not been deleted or replaced.': ['Comprueba que se pueda escribir en la carpeta de la base de datos y que el disco tenga espacio libre. Los archivos de base de datos existentes no se han eliminado ni reemplazado.', 'Controleer of er in de databasemap kan worden geschreven en of de schijf vrije ruimte heeft. Bestaande databasebestanden zijn niet verwijderd of vervangen.', 'Prüfen Sie, ob der Datenbankordner beschreibbar ist und der Datenträger freien Speicherplatz hat. Vorhandene Datenbankdateien wurden nicht gelöscht oder ersetzt.'],

  // A full disk
  'Disk is full': ['El disco está lleno', 'De schijf is vol', 'Der Datenträger ist voll'],
  'The disk is full, so Ferlane could not save your changes.': ['El disco está lleno y Ferlane no pudo guardar tus cambios.', 'De schijf is vol. Daarom kon Ferlane je wijzigingen niet opslaan.', 'Der Datenträger ist voll. Ferlane konnte Ihre Änderungen daher nicht speichern.'],
  'Free some space on your computer. Your existing data has not been changed.': ['Libera espacio en tu ordenador. Tus datos existentes no se han modificado.', 'Maak ruimte vrij op je computer. Je bestaande gegevens zijn niet gewijzigd.', 'Geben Sie Speicherplatz auf Ihrem Computer frei. Ihre vorhandenen Daten wurden nicht verändert.'],
  'Free some space on your Mac. Your existing data has not been changed.': ['Libera espacio en tu Mac. Tus datos existentes no se han modificado.', 'Maak ruimte vrij op je Mac. Je bestaande gegevens zijn niet gewijzigd.', 'Geben Sie Speicherplatz auf Ihrem Mac frei. Ihre vorhandenen Daten wurden nicht verändert.'],
};
