const FIRST_REST_MS = 15_000;
const LONGEST_REST_MS = 300_000;

export type RestingPlaces = ReturnType<typeof createRestingPlaces>;

/**
 * The agencies whose servers do not answer, and the folders whose disk is away. Their uploads wait: otherwise every file in
 * the queue would use up its attempts within minutes, and the user would have to send each of them again.
 */
export function createRestingPlaces() {
  const resting = new Map<string, { until: number; restMs: number }>();
  const isResting = (place: string): boolean => Date.now() < (resting.get(place)?.until ?? 0);
  const rest = (place: string, restMs: number) => void resting.set(place, { until: Date.now() + restMs, restMs });
  return {
    isResting,
    /** Longer each time: every try costs a file one of its attempts. */
    noteFailure(agency: string): void {
      // Several uploads run at once: together they have tried once.
      if (isResting(agency)) return;
      rest(agency, Math.min(LONGEST_REST_MS, (resting.get(agency)?.restMs ?? FIRST_REST_MS / 2) * 2));
    },
    noteAway: (folder: string) => rest(folder, FIRST_REST_MS),
    /** After an upload that went well, or when the user wants to try at once. */
    wake(agencies: readonly string[]): void {
      for (const agency of agencies) resting.delete(agency);
    },
  };
}
