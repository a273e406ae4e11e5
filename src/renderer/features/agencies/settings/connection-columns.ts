/*
 * Builds the lookup that gives an agency's table row its text on saved logins and the last
 * connection attempt. readConnections sends all its questions at once, turns the answers into the
 * saved ways and the last results by agency name, and returns a function that reads from these
 * without asking again. What it returns is thus a snapshot, and a newer state needs another call.
 */
import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import type { AgencyConnectionResult } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import type { ConnectionCells } from './agency-table.ts';

/**
 * One object is shared by all agencies without a saved login, so callers must not change it.
 */
const NOTHING_SAVED: ConnectionCells = { details: '—', type: '—', connection: '—', hasFailed: false };

/** Asks how each agency is reached, and what came of it last; whatever does not answer counts as not there. */
export async function readConnections(api: WorkspaceApi): Promise<(agency: string) => ConnectionCells> {
  // Each request is wrapped because Promise.all rejects as a whole when one promise does, and a
  // single failure would then empty the entire table.
  const [results, shutterstock, adobe, adobeSession, pond5, getty, registered, aerials] = await Promise.all([
    orNull(api.getAgencyConnectionResults()),
    orNull(api.getShutterstockCredentialsStatus()),
    orNull(api.getAdobeCredentialsStatus()),
    orNull(api.getAdobeBrowserSessionStatus()),
    orNull(api.getPond5CredentialsStatus()),
    orNull(api.getGettyCredentialsStatus()),
    orNull(api.getCustomAgencies()),
    orNull(api.getAmazingAerialBrowserSessionStatus()),
  ]);
  const resultOf = new Map(Object.entries(results ?? {}));
  /** The ways to each agency for which something is saved. */
  const ways = new Map<string, (string | undefined)[]>([
    ['Shutterstock', shutterstock?.configured ? ['FTPS'] : []],
    ['Adobe Stock', [...(adobe?.configured ? ['SFTP'] : []), ...(adobeSession?.configured ? ['Browser'] : [])]],
    ['Pond5', pond5?.configured ? ['FTPS'] : []],
    ['Getty Images / iStock', getty?.configured ? ['Browser'] : []],
    ['AmazingAerials', aerials?.configured ? ['Browser'] : []],
    ...(registered ?? []).map(
      ({ name, configured, protocol }) => [name, configured ? [protocol] : []] as [string, (string | undefined)[]],
    ),
  ]);
  // Adobe Stock's results can stand under several keys, and the session status carries one more,
  // so the newest of them counts.
  const lastResult = (agency: string) =>
    agency === 'Adobe Stock'
      ? latest([
          resultOf.get('Adobe Stock:SFTP'),
          resultOf.get('Adobe Stock:Browser'),
          resultOf.get('Adobe Stock'),
          adobeSession?.lastConnection,
        ])
      : resultOf.get(agency);

  return (agency) => {
    const saved = ways.get(agency) ?? [];
    // A result can outlast its login: without a saved way, even an earlier failure gives dashes
    // and no failed mark.
    if (saved.length === 0) return NOTHING_SAVED;
    const last = lastResult(agency);
    return {
      details: ui('Provided'),
      type: saved.filter(Boolean).join(' / ') || '—',
      connection: connectionText(last),
      hasFailed: Boolean(last?.checkedAt) && last?.status !== 'connected',
    };
  };
}

function connectionText(result: AgencyConnectionResult | null | undefined): string {
  if (!result?.checkedAt) return ui('Never checked');
  const day = dayText(result.checkedAt);
  return result.status === 'connected' ? ui`Connected - ${day}` : ui`Failed - ${day}`;
}

/** The same in every language: 12-10-2024. */
function dayText(time: string): string {
  // Day and month follow the computer's time zone. getMonth counts from 0, so October gives 9 + 1
  // = 10.
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return ui('Unknown date');
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${twoDigits(date.getDate())}-${twoDigits(date.getMonth() + 1)}-${date.getFullYear()}`;
}

function latest(results: (AgencyConnectionResult | null | undefined)[]): AgencyConnectionResult | undefined {
  const known = results.filter((result) => Boolean(result?.checkedAt)) as AgencyConnectionResult[];
  // Times are compared as text, which puts the newest first as long as they share one sortable
  // notation such as ISO 8601. An empty list gives undefined.
  return known.toSorted((a, b) => b.checkedAt.localeCompare(a.checkedAt))[0];
}

async function orNull<Answer>(asked: Promise<Answer>): Promise<Answer | null> {
  try {
    return await asked;
  } catch {
    return null;
  }
}
