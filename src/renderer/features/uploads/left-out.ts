import { ui } from '../../../shared/ui.ts';

const MOST_REASONS = 4;

/** Counts the files that an upload has left out, by agency and reason. */
export function createLeftOut(translate: (text: string) => string) {
  const counts = new Map<string, { agency: string; reason: string; count: number }>();
  return {
    add(agency: string, reason: string): void {
      const key = `${agency}\0${reason}`;
      const known = counts.get(key) ?? { agency, reason, count: 0 };
      counts.set(key, { ...known, count: known.count + 1 });
    },
    /** In the page's language, the most frequent ones first: " 3 were left out at Pond5: Missing: Price." */
    sentences(): string {
      const groups = [...counts.values()].sort((one, other) => other.count - one.count);
      const shown = groups.slice(0, MOST_REASONS).map(({ agency, reason, count }) => {
        const text = translate(reason).replace(/\.$/, '');
        return count === 1
          ? translate(ui`1 was left out at ${agency}: ${text}.`)
          : translate(ui`${count} were left out at ${agency}: ${text}.`);
      });
      const more =
        groups.length > MOST_REASONS ? [translate(ui('The others show their reasons under “Agency delivery”.'))] : [];
      return [...shown, ...more].map((sentence) => ` ${sentence}`).join('');
    },
  };
}

export type LeftOut = ReturnType<typeof createLeftOut>;
