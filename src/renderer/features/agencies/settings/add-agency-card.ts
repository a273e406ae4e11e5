/*
 * Builds the card on which the user enters a server of their own, with fields for name, protocol,
 * folder, login and port. The fields are handed to a tested form, which reads them through a
 * callback, asks its question through another and reports a saved agency to a third. That last
 * step passes the new agency on to the caller and then empties the form for the next one. Form and
 * card share one status line.
 */
import type { CustomAgencyLogin } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { createStatusLine, type MakeCard } from './connection-card.ts';
import {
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

/** Connects a server of the user's own, which becomes an agency. Its name must be new, in any letter case. */
export function createAddAgencyCard(
  { api, bindings, extensions }: Pick<WorkspaceContext, 'api' | 'bindings' | 'extensions'>,
  makeCard: MakeCard,
  whenAdded: (name: string, protocol: string) => Promise<void>,
): HTMLElement {
  // Reads the known names anew at each call and ignores outer spaces, so " getty " collides with
  // "Getty".
  const isTaken = (typed: string) =>
    bindings.agencyNames.some((known) => known.toLowerCase() === typed.trim().toLowerCase());
  const status = createStatusLine(ui('Not connected'));
  const name: HTMLInputElement = element('input', {
    maxLength: 80,
    autocomplete: 'off',
    required: true,
    // Any text set here makes the field invalid, so a free name must clear it with an empty one.
    oninput: () => name.setCustomValidity(isTaken(name.value) ? ui('An agency with this name already exists.') : ''),
  });
  const protocol = protocolSelect('FTPS');
  const folder = folderInput();
  const username = usernameInput();
  const password = passwordInput();
  const server = serverInput();
  // Agrees with the protocol selected at the start.
  const port = portInput(defaultPort('FTPS'));
  const form = createTestedForm({
    api,
    status,
    protocol,
    port,
    // A function, so that the values are read when the form asks for them, not when the card is
    // built. The password alone is passed on untrimmed, since spaces may belong to it.
    logins: () => [
      {
        name: name.value.trim(),
        protocol: protocol.value as CustomAgencyLogin['protocol'],
        folder: folder.value.trim(),
        username: username.value.trim(),
        password: password.value,
        host: server.value.trim(),
        port: Number(port.value),
      },
    ],
    saveLabel: ui('Save agency'),
    // Without a dialog to ask with, the answer is no.
    confirm: async (question) => (await extensions.confirmTranslated?.(question)) ?? false,
    texts: { edited: ui('Not connected'), notSaved: ui('Could not save agency.') },
    // The order matters: the protocol is read before the reset can change it, and if whenAdded
    // fails, the input stays and no success is shown.
    async whenSaved(savedName) {
      await whenAdded(savedName, protocol.value);
      form.reset();
      // Set explicitly after the reset, to the port the card began with.
      port.value = defaultPort('FTPS');
      status.show(ui('Connected · agency added'), 'saved');
    },
    fields: [
      field(ui('Agency name'), name, 'whole-row'),
      field(ui('Connection type'), protocol),
      field(ui('Folder (optional)'), folder),
      field(ui('Contributor username or email'), username),
      field(ui('Password'), password),
      field(ui('Server'), server),
      portField(port),
    ],
  });
  return makeCard(
    { id: 'custom-connection-card', title: ui('Add agency'), status },
    element(
      'p',
      {},
      ui(
        'Connect an FTP, FTPS, or SFTP server. After verification, the agency appears in Included agencies and can receive queued file uploads.',
      ),
    ),
    form,
  );
}
