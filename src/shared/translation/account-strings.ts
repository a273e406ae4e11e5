import type { TranslationTable } from './table.ts';

/** The account panel of the settings page, and the inspector's credit popover. */
export const accountPanelStrings: TranslationTable = {
  Account: ['Cuenta', 'Account', 'Konto'],
  'Account details': ['Datos de la cuenta', 'Accountgegevens', 'Kontodaten'],
  'SIGNED IN AS': ['SESIÓN INICIADA COMO', 'AANGEMELD ALS', 'ANGEMELDET ALS'],
  'Connected to Ferlane': ['Conectado a Ferlane', 'Verbonden met Ferlane', 'Mit Ferlane verbunden'],
  'YOUR CREDIT BALANCE': ['TU SALDO DE CRÉDITOS', 'JE CREDITSALDO', 'DEIN GUTHABEN'],
  'Available credits': ['Créditos disponibles', 'Beschikbare credits', 'Verfügbares Guthaben'],
  'credits available': ['créditos disponibles', 'credits beschikbaar', 'Credits verfügbar'],
  'Ready for your next creative project.': ['Todo listo para tu próximo proyecto creativo.', 'Klaar voor je volgende creatieve project.', 'Bereit für dein nächstes kreatives Projekt.'],
  'Monthly credits used': ['Créditos mensuales usados', 'Gebruikte maandelijkse credits', 'Verbrauchte Monats-Credits'],
  'Monthly credits': ['Créditos mensuales', 'Maandelijkse credits', 'Monats-Credits'],
  'Package credits': ['Créditos de paquetes', 'Pakketcredits', 'Paket-Credits'],
  'No monthly expiry scheduled': ['Sin caducidad mensual programada', 'Geen maandelijkse vervaldatum gepland', 'Kein monatliches Ablaufdatum geplant'],
  'Never expire': ['No caducan', 'Verlopen nooit', 'Verfallen nicht'],
  'date unavailable': ['fecha no disponible', 'datum niet beschikbaar', 'Datum nicht verfügbar'],
  'Manage account': ['Gestionar cuenta', 'Account beheren', 'Konto verwalten'],
  'Refresh account': ['Actualizar cuenta', 'Account vernieuwen', 'Konto aktualisieren'],
  'Sign out': ['Cerrar sesión', 'Afmelden', 'Abmelden'],
  'Account details update automatically. Dates are shown in UTC.': ['Los datos de la cuenta se actualizan automáticamente. Las fechas se muestran en UTC.', 'Accountgegevens worden automatisch bijgewerkt. Datums worden in UTC weergegeven.', 'Kontodaten werden automatisch aktualisiert. Datumsangaben in UTC.'],
  'Log in to view your account.': ['Inicia sesión para ver tu cuenta.', 'Meld je aan om je account te bekijken.', 'Melde dich an, um dein Konto anzuzeigen.'],
  'Unable to update your account. Please retry.': ['No se pudo actualizar tu cuenta. Inténtalo de nuevo.', 'Je account kon niet worden bijgewerkt. Probeer het opnieuw.', 'Dein Konto konnte nicht aktualisiert werden. Bitte versuche es erneut.'],
  'Account is up to date.': ['La cuenta está actualizada.', 'Je account is bijgewerkt.', 'Dein Konto ist aktuell.'],

  'Plan credits': ['Créditos del plan', 'Abonnementscredits', 'Abo-Credits'],
  'Other credits': ['Otros créditos', 'Overige credits', 'Weitere Credits'],
  'Refreshing credits…': ['Actualizando créditos…', 'Credits vernieuwen…', 'Guthaben wird aktualisiert…'],
  'Credits unavailable. Please retry.': ['Créditos no disponibles. Inténtalo de nuevo.', 'Credits niet beschikbaar. Probeer het opnieuw.', 'Guthaben nicht verfügbar. Bitte versuche es erneut.'],
};
