const FIRST_REST_MS = 15_000;
const LONGEST_REST_MS = 300_000;

export type RestingAgencies = ReturnType<typeof createRestingAgencies>;

/**
 * The agencies whose servers do not answer. Their uploads wait, longer each time: otherwise every file in the queue would
 * use up its attempts within minutes, and the user would have to send each of them again.
 */
export function createRestingAgencies() {
  const resting = new Map<string, { until: number; restMs: number }>();
  const isResting = (agency: string): boolean => Date.now() < (resting.get(agency)?.until ?? 0);
  return {
    isResting,
    noteFailure(agency: string): void {
      // Several uploads run at once: together they have tried once.
      if (isResting(agency)) return;
      const restMs = Math.min(LONGEST_REST_MS, (resting.get(agency)?.restMs ?? FIRST_REST_MS / 2) * 2);
      resting.set(agency, { until: Date.now() + restMs, restMs });
    },
    /** After an upload that went well, or when the user wants to try at once. */
    wake(agencies: readonly string[]): void {
      for (const agency of agencies) resting.delete(agency);
    },
  };
}
