/** Runs once the pause is over, however often it is asked for until then. */
export function coalesced(run: () => void, pauseMs = 0): () => void {
  let isDue = false;
  return () => {
    if (isDue) return;
    isDue = true;
    setTimeout(() => {
      isDue = false;
      run();
    }, pauseMs);
  };
}
