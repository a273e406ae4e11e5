import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { isIP } from 'node:net';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Its files, and its text for whoever is to trust it. */
export interface Certificate {
  keyFile: string;
  file: string;
  text: string;
}

/** A certificate that vouches for itself; one that is there already is kept. */
export async function makeCertificate(
  folder: string,
  { names = ['localhost'], isExpired = false }: { names?: string[]; isExpired?: boolean } = {},
): Promise<Certificate> {
  const [keyFile, file, request, settings, list] = ['key.pem', 'cert.pem', 'request.pem', 'ca.conf', 'list'].map(
    (part) => join(folder, part),
  ) as [string, string, string, string, string];
  if (existsSync(file)) return { keyFile, file, text: await readFile(file, 'utf8') };
  const key = [
    '-newkey',
    'ec',
    '-pkeyopt',
    'ec_paramgen_curve:prime256v1',
    '-nodes',
    '-keyout',
    keyFile,
    '-subj',
    `/CN=${names[0]}`,
  ];
  const alternatives = `subjectAltName=${names.map((name) => `${isIP(name) ? 'IP' : 'DNS'}:${name}`)}`;
  if (isExpired) {
    // Only an authority can choose the dates.
    await writeFile(list, '');
    await writeFile(
      settings,
      `[ca]\ndefault_ca=own\n[own]\ndatabase=${list}\nnew_certs_dir=${folder}\nrand_serial=yes\ndefault_md=sha256\n` +
        `policy=any\nx509_extensions=names\n[any]\ncommonName=supplied\n[names]\n${alternatives}\n`,
    );
    await run('openssl', ['req', '-new', ...key, '-out', request]);
    const dates = ['-startdate', '20200101000000Z', '-enddate', '20210101000000Z'];
    const signing = ['-selfsign', '-keyfile', keyFile, '-in', request, '-out', file, '-notext', '-batch'];
    await run('openssl', ['ca', '-config', settings, ...signing, ...dates]);
  } else {
    await run('openssl', ['req', '-x509', '-days', '3650', ...key, '-addext', alternatives, '-out', file]);
  }
  return { keyFile, file, text: await readFile(file, 'utf8') };
}
