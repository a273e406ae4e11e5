import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';

const MOST_REASONS = 4;
const MOST_NAMES = 2;

interface Group {
  agencies: string[];
  reason: string;
  assets: AssetRecord[];
}

/** Collects the files that an upload has left out, by agency and reason. */
export function createLeftOut(translate: (text: string) => string) {
  const groups = new Map<string, Group>();

  function namesOf(assets: readonly AssetRecord[]): string {
    const names = assets.slice(0, MOST_NAMES).map(({ name }) => name);
    const more = assets.length - names.length;
    return more > 0 ? translate(ui`${names.join(', ')} and ${more} more`) : names.join(', ');
  }

  return {
    add(asset: AssetRecord, agency: string, reason: string): void {
      const key = `${agency}\0${reason}`;
      const group = groups.get(key) ?? { agencies: [agency], reason, assets: [] };
      group.assets.push(asset);
      groups.set(key, group);
    },
    /** Each once, whatever the number of agencies that lack it. */
    assets: (): AssetRecord[] => [...new Set([...groups.values()].flatMap(({ assets }) => assets))],
    /** In the page's language, the most frequent ones first: " Left out at Pond5: lake.jpg (Missing: Price)." */
    sentences(): string {
      const merged = mergeAgencies(groups.values()).sort((one, other) => other.assets.length - one.assets.length);
      const shown = merged.slice(0, MOST_REASONS).map(({ agencies, reason, assets }) => {
        const text = translate(reason).replace(/\.$/, '');
        return translate(ui`Left out at ${agencies.join(', ')}: ${namesOf(assets)} (${text}).`);
      });
      const more =
        merged.length > MOST_REASONS ? [translate(ui('The others show their reasons under “Agency delivery”.'))] : [];
      return [...shown, ...more].map((sentence) => ` ${sentence}`).join('');
    },
  };
}

/** One group for all agencies that the same files lack for the same reason. */
function mergeAgencies(groups: Iterable<Group>): Group[] {
  const merged = new Map<string, Group>();
  for (const { agencies, reason, assets } of groups) {
    const key = [reason, ...assets.map(({ path }) => path)].join('\0');
    const earlier = merged.get(key)?.agencies ?? [];
    merged.set(key, { agencies: [...earlier, ...agencies], reason, assets });
  }
  return [...merged.values()];
}

export type LeftOut = ReturnType<typeof createLeftOut>;
