/**
 * Runs something once the next frame is on the screen. The page is laid out then, so that measuring it costs
 * nothing, and what is changed is part of the frame after it. Answers what `cancelAnimationFrame` takes.
 */
export function afterNextFrame(run: () => void): number {
  return requestAnimationFrame(() => setTimeout(run));
}
