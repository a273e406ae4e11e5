import type { TranslationTable } from '../../shared/translation/table.ts';

/** Why an upload waits or failed, and what the queue answers to a wish it cannot fulfil. */
export const uploadStrings: TranslationTable = {
  'All uploads have finished.': [
    'Todas las subidas han terminado.',
    'Alle uploads zijn klaar.',
    'Alle Uploads sind fertig.',
  ],
  'All uploads have finished; 1 failed.': [
    'Todas las subidas han terminado; 1 falló.',
    'Alle uploads zijn klaar; 1 is mislukt.',
    'Alle Uploads sind fertig; 1 ist fehlgeschlagen.',
  ],
  'All uploads have finished; {1#} failed.': [
    'Todas las subidas han terminado; {1#} fallaron.',
    'Alle uploads zijn klaar; {1#} zijn mislukt.',
    'Alle Uploads sind fertig; {1#} sind fehlgeschlagen.',
  ],
  'Remote filename “{1}” already exists. Nothing was overwritten.': [
    'El archivo remoto “{1}” ya existe. No se sobrescribió nada.',
    'Het externe bestand “{1}” bestaat al. Er is niets overschreven.',
    'Die Datei „{1}“ ist auf dem Server schon vorhanden. Nichts wurde überschrieben.',
  ],
  'The server of {1} rejected the saved login. Check it in Agency settings.': [
    'El servidor de {1} rechazó el acceso guardado. Compruébalo en la configuración de agencias.',
    'De server van {1} heeft de bewaarde aanmelding geweigerd. Controleer die in de bureau-instellingen.',
    'Der Server von {1} hat die gespeicherte Anmeldung abgelehnt. Bitte in den Agentureinstellungen prüfen.',
  ],
  'No secure connection to the server of {1} could be made. Nothing was sent.': [
    'No se pudo establecer una conexión segura con el servidor de {1}. No se envió nada.',
    'Er kon geen beveiligde verbinding met de server van {1} worden gemaakt. Er is niets verzonden.',
    'Zum Server von {1} kam keine sichere Verbindung zustande. Nichts wurde gesendet.',
  ],
  'The server of {1} could not be found. Check its address in Agency settings.': [
    'No se encontró el servidor de {1}. Comprueba su dirección en la configuración de agencias.',
    'De server van {1} is niet gevonden. Controleer het adres in de bureau-instellingen.',
    'Der Server von {1} wurde nicht gefunden. Bitte seine Adresse in den Agentureinstellungen prüfen.',
  ],
  'The server’s host key changed. Connection refused for security.': [
    'La clave de host del servidor ha cambiado. Conexión rechazada por seguridad.',
    'De hostsleutel van de server is gewijzigd. Verbinding om veiligheidsredenen geweigerd.',
    'Der Hostschlüssel des Servers hat sich geändert. Die Verbindung wurde zur Sicherheit abgelehnt.',
  ],
  'The server of {1} did not answer.': [
    'El servidor de {1} no respondió.',
    'De server van {1} gaf geen antwoord.',
    'Der Server von {1} hat nicht geantwortet.',
  ],
  'The connection to the server of {1} was lost.': [
    'Se perdió la conexión con el servidor de {1}.',
    'De verbinding met de server van {1} is verbroken.',
    'Die Verbindung zum Server von {1} ist abgebrochen.',
  ],
  'The web site of {1} could not be reached.': [
    'No se pudo acceder al sitio web de {1}.',
    'De website van {1} is niet bereikbaar.',
    'Die Website von {1} war nicht erreichbar.',
  ],
  'Automated transfer is not configured for {1}.': [
    'La transferencia automática no está configurada para {1}.',
    'Automatische overdracht is niet ingesteld voor {1}.',
    'Die automatische Übertragung ist für {1} nicht eingerichtet.',
  ],
  'The server identity of {1} was never verified. Test and save the connection again in Settings before uploading.': [
    'La identidad del servidor de {1} nunca se verificó. Prueba y guarda de nuevo la conexión en los ajustes antes de subir.',
    'De serveridentiteit van {1} is nooit gecontroleerd. Test en bewaar de verbinding opnieuw in de instellingen voordat je uploadt.',
    'Die Identität des Servers von {1} wurde nie geprüft. Vor dem Upload die Verbindung in den Einstellungen erneut testen und speichern.',
  ],
  'Depositphotos vector ZIP exceeds 50 MB.': [
    'El ZIP vectorial para Depositphotos supera los 50 MB.',
    'De vector-ZIP voor Depositphotos is groter dan 50 MB.',
    'Das Vektor-ZIP für Depositphotos ist größer als 50 MB.',
  ],
  'Pond5 EPS vectors require a matching JPEG preview in the same folder.': [
    'Los vectores EPS para Pond5 requieren una vista previa JPEG correspondiente en la misma carpeta.',
    'EPS-vectoren voor Pond5 vereisen een bijbehorende JPEG-voorbeeldafbeelding in dezelfde map.',
    'EPS-Vektoren für Pond5 brauchen eine passende JPEG-Vorschau im selben Ordner.',
  ],
  'Depositphotos vectors require a matching JPEG or PNG preview.': [
    'Los vectores para Depositphotos requieren una vista previa JPEG o PNG correspondiente.',
    'Vectoren voor Depositphotos vereisen een bijbehorende JPEG- of PNG-voorbeeldafbeelding.',
    'Vektoren für Depositphotos brauchen eine passende JPEG- oder PNG-Vorschau.',
  ],
  'The matching Pond5 JPEG preview must be at least 2000 × 2000 px.': [
    'La vista previa JPEG correspondiente para Pond5 debe tener al menos 2000 × 2000 px.',
    'De bijbehorende JPEG-voorbeeldafbeelding voor Pond5 moet minstens 2000 × 2000 px zijn.',
    'Die passende JPEG-Vorschau für Pond5 muss mindestens 2000 × 2000 px groß sein.',
  ],
  'Not enough disk space to prepare this video upload. About {1} MB is required and {2} MB is available. Free disk space, then retry this upload.':
    [
      'No hay espacio suficiente en el disco para preparar esta subida de vídeo. Se necesitan unos {1} MB y hay {2} MB disponibles. Libera espacio y reintenta la subida.',
      'Niet genoeg schijfruimte om deze video-upload voor te bereiden. Ongeveer {1} MB is nodig en {2} MB is beschikbaar. Maak ruimte vrij en probeer de upload opnieuw.',
      'Nicht genug Speicherplatz, um diesen Video-Upload vorzubereiten. Etwa {1} MB sind nötig, {2} MB sind frei. Speicherplatz freigeben und den Upload wiederholen.',
    ],
  'Not enough disk space to prepare this video upload. Free disk space, then retry this upload.': [
    'No hay espacio suficiente en el disco para preparar esta subida de vídeo. Libera espacio y reintenta la subida.',
    'Niet genoeg schijfruimte om deze video-upload voor te bereiden. Maak ruimte vrij en probeer de upload opnieuw.',
    'Nicht genug Speicherplatz, um diesen Video-Upload vorzubereiten. Speicherplatz freigeben und den Upload wiederholen.',
  ],
  'FFmpeg created an empty video copy.': [
    'FFmpeg creó una copia de vídeo vacía.',
    'FFmpeg heeft een lege videokopie gemaakt.',
    'FFmpeg hat eine leere Videokopie erstellt.',
  ],
  'Source video changed while preparing the upload copy.': [
    'El vídeo original cambió mientras se preparaba la copia para subir.',
    'De bronvideo is gewijzigd tijdens het maken van de uploadkopie.',
    'Das Quellvideo wurde geändert, während die Upload-Kopie entstand.',
  ],
  'Could not remove audio from the upload copy: {1}': [
    'No se pudo quitar el audio de la copia para subir: {1t}',
    'Audio kon niet uit de uploadkopie worden verwijderd: {1t}',
    'Der Ton konnte nicht aus der Upload-Kopie entfernt werden: {1t}',
  ],
  'Internet connection unavailable; retrying for up to one hour.': [
    'Sin conexión a internet; se reintenta durante una hora como máximo.',
    'Geen internetverbinding; maximaal een uur lang wordt het opnieuw geprobeerd.',
    'Keine Internetverbindung; bis zu einer Stunde lang wird es erneut versucht.',
  ],
  'Internet connection unavailable; retrying.': [
    'Sin conexión a internet; se reintenta.',
    'Geen internetverbinding; er wordt opnieuw geprobeerd.',
    'Keine Internetverbindung; es wird erneut versucht.',
  ],
  'Internet connection unavailable; probing for recovery for up to one hour.': [
    'Sin conexión a internet; se comprueba durante una hora como máximo si vuelve.',
    'Geen internetverbinding; maximaal een uur lang wordt gecontroleerd of die terug is.',
    'Keine Internetverbindung; bis zu einer Stunde lang wird geprüft, ob sie zurück ist.',
  ],
  'Internet connection was unavailable for one hour.': [
    'No hubo conexión a internet durante una hora.',
    'Er was een uur lang geen internetverbinding.',
    'Eine Stunde lang gab es keine Internetverbindung.',
  ],
  'Internet connection was unavailable for one hour. These files failed and can be retried.': [
    'No hubo conexión a internet durante una hora. Estos archivos fallaron y se pueden reintentar.',
    'Er was een uur lang geen internetverbinding. Deze bestanden zijn mislukt en kunnen opnieuw worden geprobeerd.',
    'Eine Stunde lang gab es keine Internetverbindung. Diese Dateien sind gescheitert und können wiederholt werden.',
  ],
  'Paused by user; safe resume will be attempted.': [
    'En pausa por el usuario; se intentará reanudar de forma segura.',
    'Gepauzeerd door gebruiker; veilig hervatten wordt geprobeerd.',
    'Vom Benutzer angehalten; sicheres Fortsetzen wird versucht.',
  ],
  'Transfer interrupted when Ferlane closed; safe resume will be attempted.': [
    'La transferencia se interrumpió al cerrar Ferlane; se intentará reanudar de forma segura.',
    'Overdracht onderbroken toen Ferlane sloot; veilig hervatten wordt geprobeerd.',
    'Übertragung beim Schließen von Ferlane unterbrochen; sicheres Fortsetzen wird versucht.',
  ],
  'Transfer interrupted; safe resume will be attempted.': [
    'Transferencia interrumpida; se intentará reanudar de forma segura.',
    'Overdracht onderbroken; veilig hervatten wordt geprobeerd.',
    'Übertragung unterbrochen; sicheres Fortsetzen wird versucht.',
  ],
  'Upload failed': ['Error de subida', 'Upload mislukt', 'Upload fehlgeschlagen'],
  'Upload failed.': ['Error de subida.', 'Upload mislukt.', 'Upload fehlgeschlagen.'],
  'Upload paused by user.': [
    'Subida en pausa por el usuario.',
    'Upload gepauzeerd door gebruiker.',
    'Upload vom Benutzer angehalten.',
  ],
  'This failed upload is no longer available to retry.': [
    'Esta subida fallida ya no se puede reintentar.',
    'Deze mislukte upload kan niet meer opnieuw worden geprobeerd.',
    'Dieser gescheiterte Upload kann nicht mehr wiederholt werden.',
  ],
  'Cannot retry: filename does not meet {1} requirements. {2}': [
    'No se puede reintentar: el nombre de archivo no cumple los requisitos de {1}. {2t}',
    'Opnieuw proberen kan niet: bestandsnaam voldoet niet aan de vereisten van {1}. {2t}',
    'Wiederholen nicht möglich: Dateiname erfüllt die Anforderungen von {1} nicht. {2t}',
  ],
  'Filename does not meet {1} requirements: {2}': [
    'El nombre de archivo no cumple los requisitos de {1}: {2t}',
    'Bestandsnaam voldoet niet aan de vereisten van {1}: {2t}',
    'Dateiname erfüllt die Anforderungen von {1} nicht: {2t}',
  ],
  'Filename does not meet {1} requirements. {2}': [
    'El nombre de archivo no cumple los requisitos de {1}. {2t}',
    'Bestandsnaam voldoet niet aan de vereisten van {1}. {2t}',
    'Dateiname erfüllt die Anforderungen von {1} nicht. {2t}',
  ],
  'Select one or more planned uploads.': [
    'Selecciona una o más subidas planificadas.',
    'Selecteer een of meer geplande uploads.',
    'Einen oder mehrere geplante Uploads auswählen.',
  ],
  'One or more planned uploads are no longer available. Refresh the queue and try again.': [
    'Una o más subidas planificadas ya no están disponibles. Actualiza la cola e inténtalo de nuevo.',
    'Een of meer geplande uploads zijn niet meer beschikbaar. Vernieuw de wachtrij en probeer het opnieuw.',
    'Ein oder mehrere geplante Uploads sind nicht mehr verfügbar. Warteschlange aktualisieren und erneut versuchen.',
  ],
  'One or more uploads are no longer planned. Refresh the queue and try again.': [
    'Una o más subidas ya no están planificadas. Actualiza la cola e inténtalo de nuevo.',
    'Een of meer uploads zijn niet meer gepland. Vernieuw de wachtrij en probeer het opnieuw.',
    'Ein oder mehrere Uploads sind nicht mehr geplant. Warteschlange aktualisieren und erneut versuchen.',
  ],
  'Select a planned upload batch.': [
    'Selecciona un lote de subidas planificado.',
    'Selecteer een geplande uploadbatch.',
    'Einen geplanten Upload-Stapel auswählen.',
  ],
  'This upload is no longer waiting, planned, or failed.': [
    'Esta subida ya no está en espera, planificada ni fallida.',
    'Deze upload wacht niet meer en is niet gepland of mislukt.',
    'Dieser Upload wartet nicht mehr und ist weder geplant noch gescheitert.',
  ],
  'The queued upload could not be found.': [
    'No se encontró la subida en cola.',
    'De upload in de wachtrij is niet gevonden.',
    'Der Upload in der Warteschlange wurde nicht gefunden.',
  ],
  'This upload is already managed as a scheduled job.': [
    'Esta subida ya se gestiona como tarea programada.',
    'Deze upload wordt al als geplande taak beheerd.',
    'Dieser Upload wird bereits als geplanter Auftrag verwaltet.',
  ],
  'This upload is no longer in the queue.': [
    'Esta subida ya no está en la cola.',
    'Deze upload staat niet meer in de wachtrij.',
    'Dieser Upload ist nicht mehr in der Warteschlange.',
  ],
  'The selected asset is not in the library database.': [
    'El archivo seleccionado no está en la base de datos de la biblioteca.',
    'Het geselecteerde bestand staat niet in de bibliotheekdatabase.',
    'Die ausgewählte Datei ist nicht in der Bibliotheksdatenbank.',
  ],
  'Unknown agency: {1}': ['Agencia desconocida: {1}', 'Onbekend bureau: {1}', 'Unbekannte Agentur: {1}'],
  '{1} is excluded for this asset type.': [
    '{1} está excluida para este tipo de archivo.',
    '{1} is uitgesloten voor dit bestandstype.',
    '{1} ist für diesen Dateityp ausgeschlossen.',
  ],
  '{1} is not ready to upload.': [
    '{1} no está listo para subir.',
    '{1} is niet klaar om te uploaden.',
    '{1} ist nicht bereit zum Hochladen.',
  ],
  'Already in the upload queue: {1}.': [
    'Ya está en la cola de subidas: {1}.',
    'Staat al in de uploadwachtrij: {1}.',
    'Bereits in der Upload-Warteschlange: {1}.',
  ],
  'Select an asset to upload.': [
    'Selecciona un archivo para subir.',
    'Selecteer een bestand om te uploaden.',
    'Eine Datei zum Hochladen auswählen.',
  ],
  'Select at least one agency.': [
    'Selecciona al menos una agencia.',
    'Selecteer minstens één bureau.',
    'Mindestens eine Agentur auswählen.',
  ],
  'Invalid upload batch.': ['Lote de subidas no válido.', 'Ongeldige uploadbatch.', 'Ungültiger Upload-Stapel.'],
  'Getty Images / iStock requires a country in the Location field before the asset can be queued.': [
    'Getty Images / iStock requiere un país en el campo Ubicación antes de poner el archivo en cola.',
    'Getty Images / iStock vereist een land in het veld Locatie voordat het bestand in de wachtrij kan.',
    'Getty Images / iStock verlangt ein Land im Feld „Ort“, bevor die Datei in die Warteschlange kann.',
  ],
  'Asset is no longer in the library.': [
    'El archivo ya no está en la biblioteca.',
    'Bestand staat niet meer in de bibliotheek.',
    'Datei ist nicht mehr in der Bibliothek.',
  ],
  'This agency or media type is excluded in Agency inclusion.': [
    'Esta agencia o tipo de medio está excluido en la inclusión de agencias.',
    'Dit bureau of mediatype is uitgesloten bij de opgenomen bureaus.',
    'Diese Agentur oder dieser Medientyp ist bei den einbezogenen Agenturen ausgeschlossen.',
  ],
  'Asset status “{1}” does not allow upload to {2}.': [
    'El estado “{1t}” del archivo no permite subirlo a {2}.',
    'Bestandsstatus “{1t}” staat uploaden naar {2} niet toe.',
    'Der Status „{1t}“ der Datei erlaubt keinen Upload zu {2}.',
  ],
  'Asset is not queued for {1}.': [
    'El archivo no está en cola para {1}.',
    'Bestand staat niet in de wachtrij voor {1}.',
    'Datei ist nicht in der Warteschlange für {1}.',
  ],
  'The Getty dictionary is unavailable.': [
    'El diccionario de Getty no está disponible.',
    'Het Getty-woordenboek is niet beschikbaar.',
    'Das Getty-Wörterbuch ist nicht verfügbar.',
  ],
  'The {1} metadata CSV changed before transfer finished.': [
    'El CSV de metadatos de {1} cambió antes de terminar la transferencia.',
    'De metadata-CSV voor {1} is gewijzigd voordat de overdracht klaar was.',
    'Die Metadaten-CSV für {1} wurde vor dem Ende der Übertragung geändert.',
  ],
  'This exact file was already uploaded to {1}. Duplicate upload skipped.': [
    'Este mismo archivo ya se subió a {1}. Se omitió la subida duplicada.',
    'Precies dit bestand is al naar {1} geüpload. Dubbele upload overgeslagen.',
    'Genau diese Datei wurde bereits zu {1} hochgeladen. Doppelter Upload übersprungen.',
  ],
  'Metadata incomplete — uploaded anyway by request.': [
    'Metadatos incompletos — subido de todos modos por petición.',
    'Metadata onvolledig — op verzoek toch geüpload.',
    'Metadaten unvollständig — auf Wunsch trotzdem hochgeladen.',
  ],
  'Source file size changed since it was added to the queue.': [
    'El tamaño del archivo original cambió desde que se añadió a la cola.',
    'De grootte van het bronbestand is gewijzigd sinds het in de wachtrij kwam.',
    'Die Größe der Quelldatei hat sich geändert, seit sie in der Warteschlange ist.',
  ],
  'Source file contents changed since the interrupted transfer. Remove and add it again to avoid resuming the wrong file.':
    [
      'El contenido del archivo original cambió desde la transferencia interrumpida. Quítalo y añádelo de nuevo para no reanudar el archivo equivocado.',
      'De inhoud van het bronbestand is gewijzigd sinds de onderbroken overdracht. Verwijder het en voeg het opnieuw toe om niet het verkeerde bestand te hervatten.',
      'Der Inhalt der Quelldatei hat sich seit der unterbrochenen Übertragung geändert. Entfernen und neu hinzufügen, damit nicht die falsche Datei fortgesetzt wird.',
    ],
  'Queue item could not be verified.': [
    'No se pudo comprobar el elemento de la cola.',
    'Wachtrij-item kon niet worden gecontroleerd.',
    'Eintrag der Warteschlange konnte nicht geprüft werden.',
  ],
  'Could not read source file: {1}': [
    'No se pudo leer el archivo original: {1t}',
    'Bronbestand kon niet worden gelezen: {1t}',
    'Quelldatei konnte nicht gelesen werden: {1t}',
  ],
  'Credentials required for {1}. Add and test them in Agency settings.': [
    'Se requieren credenciales para {1}. Añádelas y pruébalas en los ajustes de agencias.',
    'Inloggegevens vereist voor {1}. Voeg ze toe en test ze in de bureau-instellingen.',
    'Zugangsdaten für {1} erforderlich. In den Agentureinstellungen hinzufügen und testen.',
  ],
  'Source file changed during transfer. The remote partial file was not finalized.': [
    'El archivo original cambió durante la transferencia. El archivo parcial remoto no se finalizó.',
    'Bronbestand is tijdens de overdracht gewijzigd. Het gedeeltelijke bestand op de server is niet afgerond.',
    'Quelldatei wurde während der Übertragung geändert. Die Teildatei auf dem Server wurde nicht fertiggestellt.',
  ],
  'The temporary upload copy or package changed during transfer.': [
    'La copia o el paquete temporal cambió durante la transferencia.',
    'De tijdelijke uploadkopie of het pakket is tijdens de overdracht gewijzigd.',
    'Die temporäre Upload-Kopie oder das Paket wurde während der Übertragung geändert.',
  ],
  'Not enough disk space to stage this upload. Free disk space, then retry this upload.': [
    'No hay espacio suficiente en el disco para preparar esta subida. Libera espacio y reintenta la subida.',
    'Niet genoeg schijfruimte om deze upload klaar te zetten. Maak ruimte vrij en probeer de upload opnieuw.',
    'Nicht genug Speicherplatz, um diesen Upload bereitzulegen. Speicherplatz freigeben und den Upload wiederholen.',
  ],
  'Not enough disk space to stage this upload. About {1} MB is required and {2} MB is available. Free disk space, then retry this upload.':
    [
      'No hay espacio suficiente en el disco para preparar esta subida. Se necesitan unos {1} MB y hay {2} MB disponibles. Libera espacio y reintenta la subida.',
      'Niet genoeg schijfruimte om deze upload klaar te zetten. Ongeveer {1} MB is nodig en {2} MB is beschikbaar. Maak ruimte vrij en probeer de upload opnieuw.',
      'Nicht genug Speicherplatz, um diesen Upload bereitzulegen. Etwa {1} MB sind nötig, {2} MB sind frei. Speicherplatz freigeben und den Upload wiederholen.',
    ],
  'Source path is not a file.': [
    'La ruta original no es un archivo.',
    'Bronpad is geen bestand.',
    'Quellpfad ist keine Datei.',
  ],
  'Shutterstock’s FTPS data connection failed. Retry will check the remote temporary file and safely finalize a complete upload or restart an incomplete one.':
    [
      'Falló la conexión de datos FTPS de Shutterstock. Al reintentar se comprobará el archivo temporal remoto y se finalizará una subida completa o se reiniciará una incompleta.',
      'De FTPS-dataverbinding van Shutterstock is mislukt. Opnieuw proberen controleert het tijdelijke bestand op de server en rondt een volledige upload veilig af of start een onvolledige opnieuw.',
      'Die FTPS-Datenverbindung von Shutterstock ist gescheitert. Beim Wiederholen wird die temporäre Datei auf dem Server geprüft und ein vollständiger Upload sicher abgeschlossen oder ein unvollständiger neu begonnen.',
    ],
  'Source file is missing.': ['Falta el archivo original.', 'Bronbestand ontbreekt.', 'Quelldatei fehlt.'],
  'Source file cannot be read.': [
    'No se puede leer el archivo original.',
    'Bronbestand kan niet worden gelezen.',
    'Quelldatei kann nicht gelesen werden.',
  ],
  'The library database is unavailable.': [
    'La base de datos de la biblioteca no está disponible.',
    'De bibliotheekdatabase is niet beschikbaar.',
    'Die Bibliotheksdatenbank ist nicht verfügbar.',
  ],
  'Not connected: {1}. Connect in Agency settings first.': [
    'Sin conexión: {1}. Conéctate primero en los ajustes de agencias.',
    'Niet verbonden: {1}. Maak eerst verbinding in de bureau-instellingen.',
    'Nicht verbunden: {1}. Zuerst in den Agentureinstellungen verbinden.',
  ],
  'The matching {1} JPEG is not a file.': [
    'El JPEG correspondiente para {1} no es un archivo.',
    'De bijbehorende JPEG voor {1} is geen bestand.',
    'Das passende JPEG für {1} ist keine Datei.',
  ],
};
