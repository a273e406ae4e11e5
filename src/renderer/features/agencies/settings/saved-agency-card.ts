/*
 * Builds the card for an agency reached by file transfer, from its saved entries and from what the
 * library knows of it. The library's data decides which fields appear, which values are fixed and
 * whether one login serves two servers. The tested form collects its values through logins, tests
 * and saves them, and calls back when that is done. Removal runs beside it: first the api call,
 * then the owner's callback, with both kinds of removal sharing one way of showing progress and
 * failure.
 */
import { agencyNamed } from '../../../../shared/agencies/index.ts';
import type { CustomAgencyEntry, CustomAgencyLogin } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import type { Connections } from './agency-connections.ts';
import { createStatusLine, type MakeCard, type StatusLine } from './connection-card.ts';
import {
  actionButton,
  defaultPort,
  field,
  folderInput,
  passwordInput,
  portField,
  portInput,
  protocolSelect,
  serverInput,
  usernameInput,
} from './connection-form.ts';
import { createTestedForm } from './tested-form.ts';

interface SavedAgencyCard {
  connections: Connections;
  makeCard: MakeCard;
  /** All entries under which the agency's logins are saved: 123RF has two. */
  entries: readonly [CustomAgencyEntry, ...CustomAgencyEntry[]];
  /**
   * Awaited after the logins are gone; a rejection is shown on the card as a failed removal.
   */
  whenLoginRemoved(name: string): Promise<void>;
  whenAgencyRemoved(name: string): Promise<void>;
}

/** The card of a file-transfer agency that the library knows: a preset, or one that the user added. */
export function createSavedAgencyCard(
  { api, extensions }: Pick<WorkspaceContext, 'api' | 'extensions'>,
  { connections, makeCard, entries, whenLoginRemoved, whenAgencyRemoved }: SavedAgencyCard,
): HTMLElement {
  // The first entry leads: its name, address and user name fill the card, and further entries
  // count for whether all is saved and for removal.
  const [entry] = entries;
  const { name } = entry;
  const known = agencyNamed(name);
  // An agency that the library does not know ends up with an empty preset and no usual server, so
  // all fields are shown and editable.
  const { loginForm: preset = {}, server: usual, videoServer } = known ?? {};
  const fixedProtocol = preset.hasFixedProtocol && usual?.protocol;
  // With two entries, both must be saved: one alone still shows as not saved.
  const isConfigured = entries.every(({ configured }) => configured);
  const status = createStatusLine('');
  showSaved(status, entry, isConfigured);

  // A fixed protocol wins over the saved one. The select is then disabled, yet its value can still
  // be read by logins and for the port below.
  const protocol = protocolSelect(fixedProtocol || (entry.protocol ?? 'FTPS'));
  protocol.disabled = Boolean(fixedProtocol);
  const folder = folderInput(entry.folder || usual?.folder || '');
  const username = usernameInput(entry.username);
  const password = passwordInput(preset.passwordPlaceholder ?? (isConfigured ? ui('Enter password to update') : ''));
  const fixedServer = preset.hasFixedServer ? connections.serverOf(name)?.host : undefined;
  // The agency's fixed server wins over the saved host; the latter steps in when no server is
  // found for the name.
  const server = serverInput(fixedServer || entry.host);
  server.readOnly = preset.hasFixedServer === true;
  // Without a saved port the chosen protocol decides: 22 for SFTP, 21 for the others.
  const port = portInput(String(entry.port ?? defaultPort(protocol.value)));

  const remove = actionButton(
    ui('Remove saved credentials'),
    () => void runRemoval(remove, ui('Removing saved credentials…'), removeLogins),
    'button quiet',
  );
  // A file that the working storage can no longer open is put aside.
  remove.hidden = !isConfigured && !(entry.credentialsUnreadable && entry.secureStorageAvailable);

  // Filled only for agencies with a separate video server; the others get an empty list and
  // editable address fields. The usual server is listed under the entry's name, the video server
  // under its own, and an address from connections goes before the library's.
  const servers = [usual && { ...usual, name }, videoServer].flatMap((own) => {
    if (!own || !videoServer) return [];
    const { host, port } = connections.serverOf(own.name) ?? own;
    return { name: own.name, label: own.label ?? '', protocol: own.protocol, host, port };
  });

  // Gives one login per listed server, all with the same user name and password, or a single one
  // from the address fields. For 123RF's two servers that makes two logins with empty folders.
  function logins(): CustomAgencyLogin[] {
    const user = { username: username.value.trim(), password: password.value };
    if (servers.length > 0) return servers.map(({ label: _, ...address }) => ({ ...address, folder: '', ...user }));
    const address = { host: server.value.trim(), port: Number(port.value) };
    const folderName = preset.hidesFolder ? '' : folder.value.trim();
    return [
      { name, protocol: protocol.value as CustomAgencyLogin['protocol'], folder: folderName, ...address, ...user },
    ];
  }

  // The button comes back only after a failure. After success neither it nor the status is changed
  // here; that is left to the callbacks that run awaits.
  async function runRemoval(button: HTMLButtonElement, text: string, run: () => Promise<void>): Promise<void> {
    button.disabled = true;
    status.show(text, 'checking');
    try {
      await run();
    } catch (error) {
      status.show(errorText(error) || ui('Could not remove saved credentials.'), 'error');
      button.disabled = false;
    }
  }

  async function removeLogins(): Promise<void> {
    // Asked for without looking at configured, because a login that can no longer be read may be
    // removed too. Further entries follow one by one, and a failure stops the rest and skips the
    // callback.
    await api.removeCustomAgencyCredentials(name);
    for (const other of entries.slice(1)) {
      if (other.configured) await api.removeCustomAgencyCredentials(other.name);
    }
    await whenLoginRemoved(name);
  }

  const removeAgency = actionButton(ui('Remove agency…'), () => void askToRemoveAgency(), 'button quiet');

  async function askToRemoveAgency(): Promise<void> {
    const question = ui`Remove ${name}? Ferlane then forgets what it has received. Your files stay.`;
    // Without a dialog the answer is undefined, which counts as a no, so nothing is removed
    // unconfirmed.
    if (!(await extensions.confirmTranslated?.(question))) return;
    await runRemoval(removeAgency, ui('Removing the agency…'), async () => {
      await api.removeCustomAgency(name);
      await whenAgencyRemoved(name);
    });
  }

  // Listed servers replace the fields for protocol, folder, server and port, as there is no single
  // address to edit.
  const hasAddress = servers.length === 0;
  const showsFolder = hasAddress && !preset.hidesFolder;
  const form = createTestedForm({
    api,
    status,
    protocol,
    port,
    logins,
    saveLabel: ui('Save credentials'),
    // The form expects a plain yes or no, so a missing dialog becomes false.
    confirm: async (question) => (await extensions.confirmTranslated?.(question)) ?? false,
    moreButtons: known ? [remove] : [remove, removeAgency],
    texts: { edited: ui('Changes not tested'), notSaved: ui('Could not save credentials.') },
    async whenSaved() {
      password.value = '';
      status.show(ui`Credentials saved · ${username.value.trim()}`, 'saved');
      remove.hidden = false;
      connections.connected(name);
    },
    fields: [
      hasAddress && !preset.hidesProtocol && field(ui('Connection type'), protocol),
      showsFolder && field(ui('Folder (optional)'), folder),
      field(preset.usernameLabel ?? ui('Contributor username or email'), username, 'starts-row'),
      field(preset.passwordLabel ?? ui('Password'), password),
      hasAddress ? field(ui('Server'), server) : serverList(servers),
      hasAddress && portField(port),
    ],
  });
  const title = preset.title ?? ownWords(name);
  const help =
    preset.help ??
    ui('This agency uploads files through the selected server. Test updated details before saving them.');
  return makeCard({ key: `custom:${name}`, agency: name, title, status }, element('p', {}, help), form);
}

/**
 * Unreadable is asked first, since it must show even when the entries count as configured.
 */
function showSaved(status: StatusLine, entry: CustomAgencyEntry, isConfigured: boolean): void {
  if (entry.credentialsUnreadable) status.show(ui('Saved credentials could not be read.'), 'error');
  else if (isConfigured) status.show(ui`Credentials saved · ${entry.username ?? ''}`, 'saved');
  else status.show(ui('Credentials not saved'));
}

/**
 * Shows the addresses as text, because the user cannot change them here. A line reads like: label,
 * host, "port 21 (FTP)".
 */
function serverList(servers: readonly { label: string; host: string; port: number; protocol: string }[]): HTMLElement {
  const lines = servers.map(({ label, host, port, protocol }) =>
    element('li', {}, element('b', {}, label), ` ${host}`, ui` · port ${port} (${protocol})`),
  );
  return element(
    'div',
    { className: 'server-list' },
    element('span', { className: 'field-label-text' }, ui('Servers')),
    element('ul', {}, ...lines),
  );
}
