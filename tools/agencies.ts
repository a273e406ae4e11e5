import { mkdir, writeFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { startFileServer } from './agency-servers/file-server.ts';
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
const FIRST_PORT = 2121;
const PORTALS_PORT = 2443;

const agencies: (() => Promise<PlayedAgency>)[] = [startFileAgency, startWebPortals];

/** Plays the agencies until it is interrupted. Keys and ports stay the same, so that saved logins do too. */
export async function main(): Promise<number> {
  await mkdir(FOLDER, { recursive: true });
  const played: PlayedAgency[] = [];
  for (const start of agencies) played.push(await start());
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

async function startFileAgency(): Promise<PlayedAgency> {
  const folder = resolve(FOLDER, 'files');
  await mkdir(folder, { recursive: true });
  const server = await startFileServer({ folder, port: FIRST_PORT });
  const { host, ftpPort, sftpPort, username, password } = server;
  return {
    description: [
      `FTP and FTPS  server ${host}, port ${ftpPort}`,
      `SFTP          server ${host}, port ${sftpPort}`,
      `              user name ${username}, password ${password}`,
      `Files arrive in ${server.folder}`,
    ],
    certificate: server.certificate.text,
    stop: server.stop,
  };
}

async function startWebPortals(): Promise<PlayedAgency> {
  const { port, environment, close } = await startTestPortals({
    folder: resolve(FOLDER, 'portals'),
    port: PORTALS_PORT,
  });
  return {
    description: [
      'Web portals   Adobe Stock, AmazingAerials and Getty Images',
      `              at Getty Images: user name ${gettyLogin.username}, password ${gettyLogin.password}`,
      `What arrived  curl --insecure https://127.0.0.1:${port}/control`,
    ],
    environment,
    stop: close,
  };
}
