import type { TranslationTable } from './table.ts';

/** The account service's message while the server cannot be reached for a signed-in user. */
export const OFFLINE_MESSAGE = 'You are offline. Generating metadata is paused.';

/** Follows the title "You are offline." in the workspace's banner. */
export const OFFLINE_DETAIL = 'You can still edit titles, descriptions and keywords. Generating metadata is paused until the connection is back.';

/** The login window, and the account service's messages that it shows. */
export const loginStrings: TranslationTable = {
  // Offline. Spanish and Dutch are informal everywhere, German is formal only here.
  'You are offline.': ['Sin conexión.', 'Je bent offline.', 'Sie sind offline.'],
  [OFFLINE_DETAIL]: ['Puedes seguir editando títulos, descripciones y palabras clave. La generación de metadatos está en pausa hasta que vuelva la conexión.', 'Je kunt titels, beschrijvingen en trefwoorden gewoon bewerken. Het genereren van metadata is gepauzeerd tot de verbinding terug is.', 'Sie können Titel, Beschreibungen und Keywords weiterhin bearbeiten. Das Generieren von Metadaten ist pausiert, bis die Verbindung wieder besteht.'],
  [OFFLINE_MESSAGE]: ['Sin conexión. La generación de metadatos está en pausa.', 'Je bent offline. Het genereren van metadata is gepauzeerd.', 'Sie sind offline. Das Generieren von Metadaten ist pausiert.'],

  // The window while it starts
  'Loading application…': ['Cargando la aplicación…', 'Applicatie laden…', 'Anwendung wird geladen…'],
  'Checking login session…': ['Comprobando la sesión…', 'Inlogsessie controleren…', 'Anmeldesitzung wird überprüft…'],
  'Loading data…': ['Cargando datos…', 'Gegevens laden…', 'Daten werden geladen…'],
  'Downloading dictionaries…': ['Descargando diccionarios…', 'Woordenboeken downloaden…', 'Wörterbücher werden heruntergeladen…'],
  'Language model': ['Modelo de lenguaje', 'Taalmodel', 'Sprachmodell'],
  'Keyword embeddings': ['Vectores de palabras clave', 'Trefwoordvectoren', 'Keyword-Vektoren'],
  'Keyword analytics': ['Análisis de palabras clave', 'Trefwoordanalyse', 'Keyword-Analyse'],
  'The dictionaries could not be downloaded. Check your internet connection and try again.': ['No se pudieron descargar los diccionarios. Comprueba tu conexión a internet e inténtalo de nuevo.', 'De woordenboeken konden niet worden gedownload. Controleer je internetverbinding en probeer het opnieuw.', 'Die Wörterbücher konnten nicht heruntergeladen werden. Prüfe deine Internetverbindung und versuche es erneut.'],
  'Your account could not download the dictionaries. Log in again or try later.': ['Tu cuenta no pudo descargar los diccionarios. Inicia sesión de nuevo o inténtalo más tarde.', 'Je account kon de woordenboeken niet downloaden. Meld je opnieuw aan of probeer het later.', 'Dein Konto konnte die Wörterbücher nicht herunterladen. Melde dich erneut an oder versuche es später.'],
  'There is not enough free disk space for the dictionaries (about 250 MB are needed).': ['No hay suficiente espacio libre en el disco para los diccionarios (se necesitan unos 250 MB).', 'Er is niet genoeg vrije schijfruimte voor de woordenboeken (ongeveer 250 MB nodig).', 'Es ist nicht genug freier Speicherplatz für die Wörterbücher vorhanden (etwa 250 MB werden benötigt).'],
  'The dictionaries are not available yet. Please try again later.': ['Los diccionarios aún no están disponibles. Inténtalo de nuevo más tarde.', 'De woordenboeken zijn nog niet beschikbaar. Probeer het later opnieuw.', 'Die Wörterbücher sind noch nicht verfügbar. Bitte versuche es später erneut.'],
  'Too many requests. Wait a few minutes and try again.': ['Demasiadas solicitudes. Espera unos minutos e inténtalo de nuevo.', 'Te veel verzoeken. Wacht een paar minuten en probeer het opnieuw.', 'Zu viele Anfragen. Warte ein paar Minuten und versuche es erneut.'],
  'Dictionary downloads are not set up in this version of Ferlane.': ['La descarga de diccionarios no está configurada en esta versión de Ferlane.', 'Het downloaden van woordenboeken is in deze versie van Ferlane niet ingesteld.', 'Der Download von Wörterbüchern ist in dieser Version von Ferlane nicht eingerichtet.'],
  'The downloaded dictionaries could not be verified. Please try again later.': ['No se pudieron verificar los diccionarios descargados. Inténtalo de nuevo más tarde.', 'De gedownloade woordenboeken konden niet worden geverifieerd. Probeer het later opnieuw.', 'Die heruntergeladenen Wörterbücher konnten nicht überprüft werden. Bitte versuche es später erneut.'],
  'The dictionaries could not be installed. Please try again.': ['No se pudieron instalar los diccionarios. Inténtalo de nuevo.', 'De woordenboeken konden niet worden geïnstalleerd. Probeer het opnieuw.', 'Die Wörterbücher konnten nicht installiert werden. Bitte versuche es erneut.'],

  // Signing in
  'Log in to Ferlane': ['Iniciar sesión en Ferlane', 'Aanmelden bij Ferlane', 'Bei Ferlane anmelden'],
  'Ferlane — Log in': ['Ferlane — Iniciar sesión', 'Ferlane — Aanmelden', 'Ferlane — Anmelden'],
  'Use the same email and password as your Ferlane account.': ['Usa el mismo correo y contraseña que en tu cuenta de Ferlane.', 'Gebruik hetzelfde e-mailadres en wachtwoord als voor je Ferlane-account.', 'Verwende dieselbe E-Mail-Adresse und dasselbe Passwort wie für dein Ferlane-Konto.'],
  'Email address': ['Correo electrónico', 'E-mailadres', 'E-Mail-Adresse'],
  Password: ['Contraseña', 'Wachtwoord', 'Passwort'],
  'Checking your saved session…': ['Comprobando tu sesión guardada…', 'Je opgeslagen sessie controleren…', 'Deine gespeicherte Sitzung wird überprüft…'],
  'Log in': ['Iniciar sesión', 'Aanmelden', 'Anmelden'],
  'Logging in…': ['Iniciando sesión…', 'Aanmelden…', 'Anmeldung läuft…'],
  'Retry saved session': ['Reintentar la sesión', 'Sessie opnieuw proberen', 'Sitzung erneut versuchen'],
  'Forgot password?': ['¿Olvidaste la contraseña?', 'Wachtwoord vergeten?', 'Passwort vergessen?'],
  'Create an account': ['Crear una cuenta', 'Account maken', 'Konto erstellen'],
  'Verify email': ['Verificar correo', 'E-mail verifiëren', 'E-Mail bestätigen'],
  'Unable to complete login. Please retry.': ['No se pudo completar el inicio de sesión. Inténtalo de nuevo.', 'Het aanmelden kon niet worden voltooid. Probeer het opnieuw.', 'Die Anmeldung konnte nicht abgeschlossen werden. Bitte versuche es erneut.'],
  'Unable to open the website. Please try again.': ['No se pudo abrir el sitio web. Inténtalo de nuevo.', 'De website kon niet worden geopend. Probeer het opnieuw.', 'Die Website konnte nicht geöffnet werden. Bitte versuche es erneut.'],

  // Messages of the account service
  'Please fill out this field.': ['Rellena este campo.', 'Vul dit veld in.', 'Bitte dieses Feld ausfüllen.'],
  'Please enter a valid value.': ['Introduce un valor válido.', 'Voer een geldige waarde in.', 'Bitte einen gültigen Wert eingeben.'],
  'Log in to use Ferlane.': ['Inicia sesión para usar Ferlane.', 'Meld je aan om Ferlane te gebruiken.', 'Melde dich an, um Ferlane zu verwenden.'],
  'Email or password is incorrect.': ['El correo o la contraseña no son correctos.', 'Het e-mailadres of wachtwoord is onjuist.', 'E-Mail-Adresse oder Passwort ist falsch.'],
  'Please verify your email before logging in. Open your account on the website to resend the verification email.': ['Verifica tu correo antes de iniciar sesión. Abre tu cuenta en el sitio web para volver a enviar el correo de verificación.', 'Verifieer je e-mailadres voordat je je aanmeldt. Open je account op de website om de verificatiemail opnieuw te versturen.', 'Bitte bestätige deine E-Mail-Adresse, bevor du dich anmeldest. Öffne dein Konto auf der Website, um die Bestätigungs-E-Mail erneut zu senden.'],
  'Too many attempts. Please wait ten minutes and try again.': ['Demasiados intentos. Espera diez minutos e inténtalo de nuevo.', 'Te veel pogingen. Wacht tien minuten en probeer het opnieuw.', 'Zu viele Versuche. Bitte warte zehn Minuten und versuche es erneut.'],
  'Desktop login is not enabled yet.': ['El inicio de sesión desde la aplicación aún no está activado.', 'Aanmelden via de desktop-app is nog niet ingeschakeld.', 'Die Anmeldung in der Desktop-App ist noch nicht aktiviert.'],
  'Your account is suspended. Please contact Ferlane.': ['Tu cuenta está suspendida. Ponte en contacto con Ferlane.', 'Je account is geblokkeerd. Neem contact op met Ferlane.', 'Dein Konto ist gesperrt. Bitte kontaktiere Ferlane.'],
  'Please log in again.': ['Inicia sesión de nuevo.', 'Meld je opnieuw aan.', 'Bitte melde dich erneut an.'],
  'Account service is unavailable. Please retry.': ['El servicio de cuentas no está disponible. Inténtalo de nuevo.', 'De accountservice is niet beschikbaar. Probeer het opnieuw.', 'Der Kontodienst ist nicht verfügbar. Bitte versuche es erneut.'],
  'Unable to unlock your saved session. Log in again or unlock your device keychain.': ['No se pudo desbloquear tu sesión guardada. Inicia sesión de nuevo o desbloquea el llavero del dispositivo.', 'Je opgeslagen sessie kon niet worden ontgrendeld. Meld je opnieuw aan of ontgrendel de sleutelhanger van je apparaat.', 'Deine gespeicherte Sitzung konnte nicht entsperrt werden. Melde dich erneut an oder entsperre den Schlüsselbund deines Geräts.'],
  'Enter your email address and password.': ['Introduce tu correo y tu contraseña.', 'Voer je e-mailadres en wachtwoord in.', 'Gib deine E-Mail-Adresse und dein Passwort ein.'],
  'Unable to log in. Check your connection and device keychain, then retry.': ['No se pudo iniciar sesión. Comprueba tu conexión y el llavero del dispositivo e inténtalo de nuevo.', 'Aanmelden is niet gelukt. Controleer je verbinding en de sleutelhanger van je apparaat en probeer het opnieuw.', 'Die Anmeldung ist fehlgeschlagen. Prüfe deine Verbindung und den Schlüsselbund deines Geräts und versuche es erneut.'],
  'Signed out, but the saved session could not be removed. Check device storage permissions.': ['Se cerró la sesión, pero no se pudo eliminar la sesión guardada. Comprueba los permisos de almacenamiento del dispositivo.', 'Je bent afgemeld, maar de opgeslagen sessie kon niet worden verwijderd. Controleer de opslagrechten van je apparaat.', 'Du bist abgemeldet, aber die gespeicherte Sitzung konnte nicht entfernt werden. Prüfe die Speicherberechtigungen deines Geräts.'],
  'Unable to reach Ferlane. Check your connection and retry.': ['No se pudo conectar con Ferlane. Comprueba tu conexión e inténtalo de nuevo.', 'Ferlane kon niet worden bereikt. Controleer je verbinding en probeer het opnieuw.', 'Ferlane konnte nicht erreicht werden. Prüfe deine Verbindung und versuche es erneut.'],
  'Ferlane needs an internet connection. Connect and try again.': ['Ferlane necesita conexión a internet. Conéctate e inténtalo de nuevo.', 'Ferlane heeft een internetverbinding nodig. Maak verbinding en probeer het opnieuw.', 'Ferlane benötigt eine Internetverbindung. Stelle eine Verbindung her und versuche es erneut.'],
  'Ferlane returned an invalid response. Please retry.': ['Ferlane devolvió una respuesta no válida. Inténtalo de nuevo.', 'Ferlane gaf een ongeldig antwoord. Probeer het opnieuw.', 'Ferlane hat eine ungültige Antwort gesendet. Bitte versuche es erneut.'],
  'Account details could not be verified. Please retry.': ['No se pudieron verificar los datos de la cuenta. Inténtalo de nuevo.', 'De accountgegevens konden niet worden geverifieerd. Probeer het opnieuw.', 'Die Kontodaten konnten nicht überprüft werden. Bitte versuche es erneut.'],
};
