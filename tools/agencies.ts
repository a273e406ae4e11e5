import { existsSync, readdirSync } from 'node:fs';
import { chmod, mkdir, rename, writeFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { portalHosts } from '../src/main/configuration.ts';
import { agencies as knownAgencies } from '../src/shared/agencies/index.ts';
import { startFileServer } from './agency-servers/file-server.ts';
import { isFree } from './agency-servers/server-process.ts';
import { gettyLogin } from './test-portals/getty-images.ts';
import { startTestPortals } from './test-portals/test-portals.ts';

/** Something that plays an agency, for trying deliveries by hand. */
interface PlayedAgency {
  /** What whoever tries it has to know. */
  description: string[];
  /** What the program has to trust. */
  certificate?: string;
  /** What else the program needs to find it. */
  environment?: Record<string, string>;
  stop(): Promise<void>;
}

const FOLDER = resolve('.cache/agencies');
/** The file server takes this port and the 61 behind it, the web portals take the hundredth. */
const FIRST_PORT = 2121;
const PORTALS = 100;

const agencies: ((firstPort: number) => Promise<PlayedAgency>)[] = [startFileAgency, startWebPortals];

/** Plays the agencies until it is interrupted: `npm run agencies [-- FIRST_PORT]`. Keys and ports stay the same, so that saved logins do too. */
export async function main([port]: string[]): Promise<number> {
  const firstPort = Number(port) || FIRST_PORT;
  for (const wanted of [firstPort, firstPort + 1, firstPort + PORTALS]) {
    if (await isFree(wanted)) continue;
    console.error(
      `Port ${wanted} is taken by another program: is “npm run agencies” running already? It takes other ports by “npm run agencies -- ${firstPort + 1000}”.`,
    );
    return 1;
  }
  await mkdir(FOLDER, { recursive: true });
  const played: PlayedAgency[] = [];
  for (const start of agencies) played.push(await start(firstPort));
  for (const { description } of played) console.log(`\n${description.join('\n')}`);

  const trusted = resolve(FOLDER, 'trusted.pem');
  await writeFile(trusted, played.flatMap(({ certificate }) => certificate ?? []).join('\n'));
  const environment = Object.assign({ NODE_EXTRA_CA_CERTS: trusted }, ...played.map((agency) => agency.environment));
  const settings = Object.entries(environment).map(([name, value]) => `${name}='${value}'`);
  console.log(`\nStart the program beside it with\n  ${settings.join(' ')} npm start\n\nCtrl+C ends the agencies.`);

  await new Promise<void>((end) => {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => end());
  });
  for (const agency of played) await agency.stop();
  return 0;
}

/** Every agency has a login and an inbox of its own; what came in earlier rounds makes room. */
async function startFileAgency(firstPort: number): Promise<PlayedAgency> {
  const folder = resolve(FOLDER, 'files');
  const inboxes = resolve(folder, 'files');
  if (existsSync(inboxes) && readdirSync(inboxes, { recursive: true, withFileTypes: true }).some((one) => one.isFile()))
    await rename(inboxes, resolve(folder, `earlier-${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}`));
  await mkdir(folder, { recursive: true });
  const served = knownAgencies.flatMap(({ name, server, videoServer, loginForm }) =>
    // The others have no field for another server.
    server && !videoServer && !loginForm?.hasFixedServer ? { name, ...server } : [],
  );
  const logins = [...served, { name: 'An agency of your own', protocol: 'any protocol', folder: '' }].map((agency) => ({
    ...agency,
    username: agency.name.toLowerCase().replace(/[^a-z\d]+/g, '-'),
  }));
  for (const { username, folder: usual = '' } of logins) {
    const inbox = resolve(inboxes, username, usual);
    await mkdir(inbox, { recursive: true });
    // The server writes as an account of its own.
    await chmod(inbox, 0o777);
  }
  const server = await startFileServer({
    folder,
    port: firstPort,
    inboxes: logins.map(({ username }) => username),
  });
  const { host, ftpPort, sftpPort, password } = server;
  const row = (...cells: string[]) => cells.map((cell, place) => cell.padEnd([24, 14, 0][place] ?? 0)).join('');
  return {
    description: [
      `Enter these on the page “Agency settings”, on the agency’s card: server ${host}, password ${password},`,
      `port ${ftpPort} for FTP and FTPS, port ${sftpPort} for SFTP, and as user name:`,
      ...logins.map(({ name, protocol, username }) => row(`  ${name}`, protocol, username)),
      `Files arrive in ${server.folder}, in a folder for each user name.`,
    ],
    certificate: server.certificate.text,
    stop: server.stop,
  };
}

async function startWebPortals(firstPort: number): Promise<PlayedAgency> {
  const { port, environment, close } = await startTestPortals({
    folder: resolve(FOLDER, 'portals'),
    port: firstPort + PORTALS,
  });
  return {
    description: [
      'Web portals   Adobe Stock, AmazingAerials and Getty Images',
      `              at Getty Images: user name ${gettyLogin.username}, password ${gettyLogin.password}`,
      `              AmazingAerials asks for its website address: ${portalHosts(false, environment).amazingAerials.site}`,
      `What arrived  curl --insecure https://127.0.0.1:${port}/control`,
    ],
    environment,
    stop: close,
  };
}
