import { execFile } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** Its files, and its text for whoever is to trust it. */
export interface Certificate {
  keyFile: string;
  file: string;
  text: string;
}

/** A certificate that vouches for itself. */
export async function makeCertificate(
  folder: string,
  { name = 'localhost', isExpired = false } = {},
): Promise<Certificate> {
  const [keyFile, file, request, settings, list] = ['key.pem', 'cert.pem', 'request.pem', 'ca.conf', 'list'].map(
    (part) => join(folder, part),
  ) as [string, string, string, string, string];
  const key = ['-newkey', 'rsa:2048', '-nodes', '-keyout', keyFile, '-subj', `/CN=${name}`];
  const alternatives = `subjectAltName=DNS:${name}`;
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
    await run('openssl', ['req', '-x509', '-days', '30', ...key, '-addext', alternatives, '-out', file]);
  }
  return { keyFile, file, text: await readFile(file, 'utf8') };
}
