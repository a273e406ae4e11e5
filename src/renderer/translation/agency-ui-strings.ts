import type { TranslationTable } from '../../shared/translation/table.ts';

/** Agency settings and connections. */
export const agencyUiStrings: TranslationTable = {
  'Included agencies': ['Agencias incluidas', 'Ingeschakelde bureaus', 'Einbezogene Agenturen'],
  'Getty keywords': ['Palabras clave de Getty', 'Getty-trefwoorden', 'Getty-Stichwörter'],
  'Connection", "Server", "Port': [
    'Conexión", "Servidor", "Puerto',
    'Verbinding", "Server", "Poort',
    'Verbindung", "Server", "Port',
  ],
  Browser: ['Navegador', 'Browser', 'Browser'],
  'Test login", "Test connection': [
    'Probar acceso", "Probar conexión',
    'Aanmelding testen", "Verbinding testen',
    'Anmeldung testen", "Verbindung testen',
  ],
  'Sign in required", "Signed in", "Sign out': [
    'Se requiere iniciar sesión", "Sesión iniciada", "Cerrar sesión',
    'Aanmelden vereist", "Ingelogd", "Afmelden',
    'Anmeldung erforderlich", "Angemeldet", "Abmelden',
  ],
  'Checking…", "Saving…", "Saved': [
    'Comprobando…", "Guardando…", "Guardado',
    'Controleren…", "Opslaan…", "Opgeslagen',
    'Wird geprüft…", "Wird gespeichert…", "Gespeichert',
  ],
  'Credentials saved': ['Credenciales guardadas', 'Inloggegevens opgeslagen', 'Zugangsdaten gespeichert'],
  'not connected': ['sin conexión', 'niet verbonden', 'nicht verbunden'],
  'incomplete metadata': ['metadatos incompletos', 'onvolledige metagegevens', 'unvollständige Metadaten'],
  'not eligible for this agency': [
    'no apto para esta agencia',
    'niet geschikt voor dit bureau',
    'für diese Agentur nicht geeignet',
  ],
  'exclusive lock': ['bloqueo de exclusividad', 'exclusiviteitsblokkade', 'Exklusivitätssperre'],
  Requirement: ['Requisito', 'Vereiste', 'Anforderung'],
  'Generative AI': ['IA generativa', 'Generatieve AI', 'Generative KI'],
  'Footage", "Vector", "Icon': [
    'Metraje", "Vector", "Icono',
    'Videomateriaal", "Vector", "Pictogram',
    'Filmmaterial", "Vektor", "Symbol',
  ],
  'Frame rates", "Color profile': [
    'Frecuencias de fotogramas", "Perfil de color',
    'Beeldsnelheden", "Kleurprofiel',
    'Bildraten", "Farbprofil',
  ],
  'Report a bug", "Send report': [
    'Informar de un error", "Enviar informe',
    'Een fout melden", "Rapport verzenden',
    'Fehler melden", "Bericht senden',
  ],
};
