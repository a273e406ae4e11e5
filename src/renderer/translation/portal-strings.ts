import type { TranslationTable } from '../../shared/translation/table.ts';

/** What the uploads through the agencies' own websites say. */
export const portalStrings: TranslationTable = {
  'The {1} sign-in window is already open.': [
    'La ventana de inicio de sesión de {1} ya está abierta.',
    'Het aanmeldvenster van {1} is al open.',
    'Das Anmeldefenster von {1} ist bereits offen.',
  ],
  '{1} sign-in was canceled before completion.': [
    'El inicio de sesión de {1} se canceló antes de terminar.',
    'Aanmelden bij {1} is vóór voltooiing geannuleerd.',
    'Die Anmeldung bei {1} wurde vor dem Abschluss abgebrochen.',
  ],
  '{1} sign-in timed out after two minutes.': [
    'El inicio de sesión de {1} caducó después de dos minutos.',
    'Aanmelden bij {1} is na twee minuten verlopen.',
    'Die Anmeldung bei {1} ist nach zwei Minuten abgelaufen.',
  ],
  '{1} sign-in timed out after ten minutes.': [
    'El inicio de sesión de {1} caducó después de diez minutos.',
    'Aanmelden bij {1} is na tien minuten verlopen.',
    'Die Anmeldung bei {1} ist nach zehn Minuten abgelaufen.',
  ],
  'Could not check Adobe session: {1}': [
    'No se pudo comprobar la sesión de Adobe: {1t}',
    'Adobe-sessie kon niet worden gecontroleerd: {1t}',
    'Adobe-Sitzung konnte nicht geprüft werden: {1t}',
  ],
  'Could not check the AmazingAerials session: {1}': [
    'No se pudo comprobar la sesión de AmazingAerials: {1t}',
    'AmazingAerials-sessie kon niet worden gecontroleerd: {1t}',
    'AmazingAerials-Sitzung konnte nicht geprüft werden: {1t}',
  ],
  'Could not open the AmazingAerials website: {1}': [
    'No se pudo abrir el sitio web de AmazingAerials: {1t}',
    'De website van AmazingAerials kon niet worden geopend: {1t}',
    'Die Website von AmazingAerials konnte nicht geöffnet werden: {1t}',
  ],
  'Could not confirm the AmazingAerials session in time.': [
    'No se pudo confirmar a tiempo la sesión de AmazingAerials.',
    'De AmazingAerials-sessie kon niet op tijd worden bevestigd.',
    'Die AmazingAerials-Sitzung konnte nicht rechtzeitig bestätigt werden.',
  ],
  '{1} browser upload paused.': [
    'Subida por navegador de {1} en pausa.',
    'Browserupload naar {1} gepauzeerd.',
    'Browser-Upload zu {1} angehalten.',
  ],
  '{1} session expired. Sign in again in Agency settings.': [
    'La sesión de {1} ha caducado. Vuelve a iniciar sesión en los ajustes de agencias.',
    'De sessie van {1} is verlopen. Meld je opnieuw aan in de bureau-instellingen.',
    'Die Sitzung von {1} ist abgelaufen. In den Agentureinstellungen erneut anmelden.',
  ],
  'The AmazingAerials upload page did not show its file picker.': [
    'La página de subida de AmazingAerials no mostró su selector de archivos.',
    'De uploadpagina van AmazingAerials toonde geen bestandskiezer.',
    'Die Upload-Seite von AmazingAerials zeigte keine Dateiauswahl.',
  ],
  'The AmazingAerials upload page has no file input.': [
    'La página de subida de AmazingAerials no tiene campo de archivos.',
    'De uploadpagina van AmazingAerials heeft geen bestandsveld.',
    'Die Upload-Seite von AmazingAerials hat kein Dateifeld.',
  ],
  'Could not open the AmazingAerials upload page: {1}': [
    'No se pudo abrir la página de subida de AmazingAerials: {1t}',
    'De uploadpagina van AmazingAerials kon niet worden geopend: {1t}',
    'Die Upload-Seite von AmazingAerials konnte nicht geöffnet werden: {1t}',
  ],
  'AmazingAerials did not accept {1}: {2}': [
    'AmazingAerials no aceptó {1}: {2}',
    'AmazingAerials accepteerde {1} niet: {2}',
    'AmazingAerials hat {1} nicht akzeptiert: {2}',
  ],
  'AmazingAerials did not show {1} after attaching it.': [
    'AmazingAerials no mostró {1} después de adjuntarlo.',
    'AmazingAerials toonde {1} niet na het toevoegen.',
    'AmazingAerials zeigte {1} nach dem Anhängen nicht an.',
  ],
  'Timed out waiting for AmazingAerials to confirm the uploads.': [
    'Se agotó el tiempo de espera para que AmazingAerials confirmara las subidas.',
    'AmazingAerials heeft de uploads niet op tijd bevestigd.',
    'AmazingAerials hat die Uploads nicht rechtzeitig bestätigt.',
  ],
  'The AmazingAerials upload window was closed before the upload was confirmed.': [
    'La ventana de subida de AmazingAerials se cerró antes de confirmarse la subida.',
    'Het uploadvenster van AmazingAerials is gesloten voordat de upload was bevestigd.',
    'Das Upload-Fenster von AmazingAerials wurde geschlossen, bevor der Upload bestätigt war.',
  ],
  'Getty Images did not show its upload controls.': [
    'Getty Images no mostró sus controles de subida.',
    'Getty Images toonde de uploadknoppen niet.',
    'Getty Images zeigte seine Upload-Steuerung nicht an.',
  ],
  'Getty Images did not open the upload menu.': [
    'Getty Images no abrió el menú de subida.',
    'Getty Images opende het uploadmenu niet.',
    'Getty Images hat das Upload-Menü nicht geöffnet.',
  ],
  'Getty Images did not open the file upload menu.': [
    'Getty Images no abrió el menú de subida de archivos.',
    'Getty Images opende het menu voor bestandsuploads niet.',
    'Getty Images hat das Menü für Datei-Uploads nicht geöffnet.',
  ],
  'Getty Images did not expose its media file input.': [
    'Getty Images no ofreció su campo de archivos.',
    'Getty Images bood geen veld voor mediabestanden aan.',
    'Getty Images bot kein Feld für Mediendateien an.',
  ],
  'Getty Images did not start the selected file upload.': [
    'Getty Images no inició la subida de los archivos seleccionados.',
    'Getty Images startte de upload van de geselecteerde bestanden niet.',
    'Getty Images hat den Upload der ausgewählten Dateien nicht gestartet.',
  ],
  'Getty Images returned an unexpected batch item list.': [
    'Getty Images devolvió una lista de elementos del lote inesperada.',
    'Getty Images gaf een onverwachte lijst met batchitems terug.',
    'Getty Images lieferte eine unerwartete Liste der Stapelelemente.',
  ],
  'Getty Images created the batch but did not make it ready for uploads.': [
    'Getty Images creó el lote, pero no lo preparó para recibir archivos.',
    'Getty Images maakte de batch, maar niet gereed voor uploads.',
    'Getty Images hat den Stapel erstellt, aber nicht für Uploads bereitgestellt.',
  ],
  'Getty Images could not read the selected batch (HTTP {1}).': [
    'Getty Images no pudo leer el lote seleccionado (HTTP {1}).',
    'Getty Images kon de geselecteerde batch niet lezen (HTTP {1}).',
    'Getty Images konnte den ausgewählten Stapel nicht lesen (HTTP {1}).',
  ],
  'Getty Images did not load the batch list.': [
    'Getty Images no cargó la lista de lotes.',
    'Getty Images laadde de batchlijst niet.',
    'Getty Images hat die Stapelliste nicht geladen.',
  ],
  'Getty Images could not open the next batch-list page.': [
    'Getty Images no pudo abrir la página siguiente de la lista de lotes.',
    'Getty Images kon de volgende pagina van de batchlijst niet openen.',
    'Getty Images konnte die nächste Seite der Stapelliste nicht öffnen.',
  ],
  'Getty Images did not advance the batch list.': [
    'Getty Images no avanzó en la lista de lotes.',
    'Getty Images ging niet verder in de batchlijst.',
    'Getty Images hat die Stapelliste nicht weitergeblättert.',
  ],
  'Getty Images has more batch-list pages than the app can inspect.': [
    'Getty Images tiene más páginas de lotes de las que la aplicación puede revisar.',
    'Getty Images heeft meer pagina’s met batches dan de app kan controleren.',
    'Getty Images hat mehr Stapelseiten, als die App prüfen kann.',
  ],
  'Getty Images did not open the batch filters.': [
    'Getty Images no abrió los filtros de lotes.',
    'Getty Images opende de batchfilters niet.',
    'Getty Images hat die Stapelfilter nicht geöffnet.',
  ],
  'Getty Images did not show the batch type filter for {1}.': [
    'Getty Images no mostró el filtro de tipo de lote para {1}.',
    'Getty Images toonde het batchtypefilter voor {1} niet.',
    'Getty Images zeigte den Stapeltypfilter für {1} nicht an.',
  ],
  'Getty Images did not expose a label for batch type {1}.': [
    'Getty Images no ofreció una etiqueta para el tipo de lote {1}.',
    'Getty Images bood geen label voor batchtype {1} aan.',
    'Getty Images bot keine Beschriftung für den Stapeltyp {1} an.',
  ],
  'Getty Images did not close the batch filters.': [
    'Getty Images no cerró los filtros de lotes.',
    'Getty Images sloot de batchfilters niet.',
    'Getty Images hat die Stapelfilter nicht geschlossen.',
  ],
  'Getty Images kept the batch filters open.': [
    'Getty Images dejó abiertos los filtros de lotes.',
    'Getty Images hield de batchfilters open.',
    'Getty Images ließ die Stapelfilter offen.',
  ],
  'Getty Images could not return to the first batch-list page.': [
    'Getty Images no pudo volver a la primera página de la lista de lotes.',
    'Getty Images kon niet terug naar de eerste pagina van de batchlijst.',
    'Getty Images konnte nicht zur ersten Seite der Stapelliste zurückkehren.',
  ],
  'Getty Images did not return to the first batch-list page.': [
    'Getty Images no volvió a la primera página de la lista de lotes.',
    'Getty Images ging niet terug naar de eerste pagina van de batchlijst.',
    'Getty Images ist nicht zur ersten Seite der Stapelliste zurückgekehrt.',
  ],
  'Getty Images did not show the create-batch control.': [
    'Getty Images no mostró el control para crear un lote.',
    'Getty Images toonde de knop om een batch te maken niet.',
    'Getty Images zeigte die Schaltfläche zum Erstellen eines Stapels nicht an.',
  ],
  'Getty Images did not open the batch dialog.': [
    'Getty Images no abrió el diálogo de lotes.',
    'Getty Images opende het batchvenster niet.',
    'Getty Images hat den Stapeldialog nicht geöffnet.',
  ],
  'Getty batch details did not stick (type: {1}, name: {2}).': [
    'Getty no conservó los datos del lote (tipo: {1}, nombre: {2}).',
    'Getty behield de batchgegevens niet (type: {1}, naam: {2}).',
    'Getty hat die Stapeldaten nicht behalten (Typ: {1}, Name: {2}).',
  ],
  'Getty Images created no visible batch for today.': [
    'Getty Images no creó ningún lote visible para hoy.',
    'Getty Images maakte geen zichtbare batch voor vandaag.',
    'Getty Images hat für heute keinen sichtbaren Stapel erstellt.',
  ],
  'Getty Images did not show submission type {1} in the batch menu.': [
    'Getty Images no mostró el tipo de envío {1} en el menú de lotes.',
    'Getty Images toonde inzendtype {1} niet in het batchmenu.',
    'Getty Images zeigte den Einreichungstyp {1} im Stapelmenü nicht an.',
  ],
  'Getty Images did not select the submission type.': [
    'Getty Images no seleccionó el tipo de envío.',
    'Getty Images selecteerde het inzendtype niet.',
    'Getty Images hat den Einreichungstyp nicht ausgewählt.',
  ],
  'Getty Images did not apply submission type {1}.': [
    'Getty Images no aplicó el tipo de envío {1}.',
    'Getty Images paste inzendtype {1} niet toe.',
    'Getty Images hat den Einreichungstyp {1} nicht angewendet.',
  ],
  'Getty Images could not submit the dated batch form.': [
    'Getty Images no pudo enviar el formulario del lote con fecha.',
    'Getty Images kon het formulier voor de gedateerde batch niet verzenden.',
    'Getty Images konnte das Formular für den datierten Stapel nicht absenden.',
  ],
  'Getty Images left the create-batch dialog open; the batch was not submitted.': [
    'Getty Images dejó abierto el diálogo para crear el lote; el lote no se envió.',
    'Getty Images liet het venster om een batch te maken open; de batch is niet verzonden.',
    'Getty Images ließ den Dialog zum Erstellen offen; der Stapel wurde nicht abgesendet.',
  ],
  'Getty Images could not select the submission batch.': [
    'Getty Images no pudo seleccionar el lote de envío.',
    'Getty Images kon de inzendbatch niet selecteren.',
    'Getty Images konnte den Einreichungsstapel nicht auswählen.',
  ],
  'Getty Images opened the new batch but its upload controls did not finish loading.': [
    'Getty Images abrió el lote nuevo, pero sus controles de subida no terminaron de cargarse.',
    'Getty Images opende de nieuwe batch, maar de uploadknoppen werden niet volledig geladen.',
    'Getty Images hat den neuen Stapel geöffnet, aber seine Upload-Steuerung nicht fertig geladen.',
  ],
  'Getty Images did not confirm all queued files in the selected batch.': [
    'Getty Images no confirmó todos los archivos de la cola en el lote seleccionado.',
    'Getty Images bevestigde niet alle bestanden uit de wachtrij in de geselecteerde batch.',
    'Getty Images hat nicht alle Dateien der Warteschlange im ausgewählten Stapel bestätigt.',
  ],
  'Getty Images did not add the selected files to the batch.': [
    'Getty Images no añadió los archivos seleccionados al lote.',
    'Getty Images voegde de geselecteerde bestanden niet aan de batch toe.',
    'Getty Images hat die ausgewählten Dateien nicht zum Stapel hinzugefügt.',
  ],
  'Getty Images already has another file named {1} in this batch. Rename this file, then upload it again.': [
    'Getty Images ya tiene otro archivo llamado {1} en este lote. Cambia el nombre de este archivo y vuelve a subirlo.',
    'Getty Images heeft al een ander bestand met de naam {1} in deze batch. Hernoem dit bestand en upload het opnieuw.',
    'Getty Images hat in diesem Stapel bereits eine andere Datei namens {1}. Diese Datei umbenennen und erneut hochladen.',
  ],
  'Getty Images did not load metadata template actions.': [
    'Getty Images no cargó las acciones de la plantilla de metadatos.',
    'Getty Images laadde de acties voor de metadatasjabloon niet.',
    'Getty Images hat die Aktionen der Metadatenvorlage nicht geladen.',
  ],
  'Getty Images did not show metadata template actions.': [
    'Getty Images no mostró las acciones de la plantilla de metadatos.',
    'Getty Images toonde de acties voor de metadatasjabloon niet.',
    'Getty Images zeigte die Aktionen der Metadatenvorlage nicht an.',
  ],
  'Getty Images did not show Apply from CSV.': [
    'Getty Images no mostró «Apply from CSV».',
    'Getty Images toonde ‘Apply from CSV’ niet.',
    'Getty Images zeigte „Apply from CSV“ nicht an.',
  ],
  'Getty Images did not open Apply from CSV.': [
    'Getty Images no abrió «Apply from CSV».',
    'Getty Images opende ‘Apply from CSV’ niet.',
    'Getty Images hat „Apply from CSV“ nicht geöffnet.',
  ],
  'Getty Images did not open the CSV import dialog.': [
    'Getty Images no abrió el diálogo de importación CSV.',
    'Getty Images opende het CSV-importvenster niet.',
    'Getty Images hat den CSV-Importdialog nicht geöffnet.',
  ],
  'Getty Images did not open the CSV picker.': [
    'Getty Images no abrió el selector de CSV.',
    'Getty Images opende de CSV-kiezer niet.',
    'Getty Images hat die CSV-Auswahl nicht geöffnet.',
  ],
  'Getty Images opened a file picker without a file input.': [
    'Getty Images abrió un selector sin campo de archivos.',
    'Getty Images opende een bestandskiezer zonder bestandsveld.',
    'Getty Images hat eine Dateiauswahl ohne Dateifeld geöffnet.',
  ],
  'Getty Images did not confirm the metadata CSV import.': [
    'Getty Images no confirmó la importación del CSV de metadatos.',
    'Getty Images bevestigde de import van de metadata-CSV niet.',
    'Getty Images hat den Import der Metadaten-CSV nicht bestätigt.',
  ],
  'Getty Images rejected the metadata CSV (HTTP {1}).': [
    'Getty Images rechazó el CSV de metadatos (HTTP {1}).',
    'Getty Images weigerde de metadata-CSV (HTTP {1}).',
    'Getty Images hat die Metadaten-CSV abgelehnt (HTTP {1}).',
  ],
  'Getty Images browser window was closed.': [
    'Se cerró la ventana del navegador de Getty Images.',
    'Het browservenster van Getty Images is gesloten.',
    'Das Browserfenster von Getty Images wurde geschlossen.',
  ],
  'Could not find Getty control {1}.': [
    'No se encontró el control {1} de Getty.',
    'Getty-element {1} is niet gevonden.',
    'Getty-Element {1} wurde nicht gefunden.',
  ],
  'Timed out waiting for Getty Images.': [
    'Se agotó el tiempo de espera de Getty Images.',
    'Getty Images reageerde niet op tijd.',
    'Getty Images hat nicht rechtzeitig geantwortet.',
  ],
  'Getty upload page is missing visible field {1}.': [
    'En la página de subida de Getty falta el campo visible {1}.',
    'Op de uploadpagina van Getty ontbreekt het zichtbare veld {1}.',
    'Auf der Upload-Seite von Getty fehlt das sichtbare Feld {1}.',
  ],
  'Getty did not accept the value for {1}.': [
    'Getty no aceptó el valor de {1}.',
    'Getty accepteerde de waarde voor {1} niet.',
    'Getty hat den Wert für {1} nicht akzeptiert.',
  ],
  'Getty sign-in was not confirmed within two minutes. Complete any verification in the sign-in window and try again.':
    [
      'El inicio de sesión de Getty no se confirmó en dos minutos. Completa la verificación en la ventana de inicio de sesión e inténtalo de nuevo.',
      'Aanmelden bij Getty is niet binnen twee minuten bevestigd. Rond de verificatie in het aanmeldvenster af en probeer het opnieuw.',
      'Die Anmeldung bei Getty wurde nicht innerhalb von zwei Minuten bestätigt. Die Überprüfung im Anmeldefenster abschließen und erneut versuchen.',
    ],
  'Getty sign-in was not confirmed within two minutes. Complete any verification in the open browser and try again.': [
    'El inicio de sesión de Getty no se confirmó en dos minutos. Completa la verificación en el navegador abierto e inténtalo de nuevo.',
    'Aanmelden bij Getty is niet binnen twee minuten bevestigd. Rond de verificatie in de geopende browser af en probeer het opnieuw.',
    'Die Anmeldung bei Getty wurde nicht innerhalb von zwei Minuten bestätigt. Die Überprüfung im offenen Browser abschließen und erneut versuchen.',
  ],
  'Could not open Getty contributor sign-in: {1}': [
    'No se pudo abrir el inicio de sesión de colaboradores de Getty: {1t}',
    'De aanmeldpagina voor Getty-bijdragers kon niet worden geopend: {1t}',
    'Die Anmeldung für Getty-Anbieter konnte nicht geöffnet werden: {1t}',
  ],
  'Getty sign-in window was closed.': [
    'Se cerró la ventana de inicio de sesión de Getty.',
    'Het aanmeldvenster van Getty is gesloten.',
    'Das Anmeldefenster von Getty wurde geschlossen.',
  ],
  'Getty Images rejected this login. Check the username and password.': [
    'Getty Images rechazó este acceso. Comprueba el nombre de usuario y la contraseña.',
    'Getty Images weigerde deze aanmelding. Controleer de gebruikersnaam en het wachtwoord.',
    'Getty Images hat diese Anmeldung abgelehnt. Benutzername und Passwort prüfen.',
  ],
  'Getty sign-in was not confirmed. Complete sign-in in the open browser and retry.': [
    'El inicio de sesión de Getty no se confirmó. Complétalo en el navegador abierto e inténtalo de nuevo.',
    'Aanmelden bij Getty is niet bevestigd. Rond het aanmelden in de geopende browser af en probeer het opnieuw.',
    'Die Anmeldung bei Getty wurde nicht bestätigt. Die Anmeldung im offenen Browser abschließen und erneut versuchen.',
  ],
  'Getty Images did not open the contributor batch page.': [
    'Getty Images no abrió la página de lotes de colaboradores.',
    'Getty Images opende de batchpagina voor bijdragers niet.',
    'Getty Images hat die Stapelseite für Anbieter nicht geöffnet.',
  ],
  'Getty upload requirements could not be accepted.': [
    'No se pudieron aceptar los requisitos de subida de Getty.',
    'De uploadvereisten van Getty konden niet worden geaccepteerd.',
    'Die Upload-Anforderungen von Getty konnten nicht akzeptiert werden.',
  ],
  'Getty upload requirements dialog did not close after acceptance.': [
    'El diálogo de requisitos de subida de Getty no se cerró después de aceptarlos.',
    'Het venster met uploadvereisten van Getty sloot niet na acceptatie.',
    'Der Dialog mit den Upload-Anforderungen von Getty schloss sich nach dem Akzeptieren nicht.',
  ],
};
