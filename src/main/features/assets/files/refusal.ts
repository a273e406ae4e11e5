/** A request that cannot be carried out; its message goes to the user. */
export class Refusal extends Error {}

/** Runs a request and turns its refusal into an answer. */
export async function answerRefusals<Answer>(
  request: () => Promise<Answer>,
): Promise<Answer | { ok: false; error: string }> {
  try {
    return await request();
  } catch (error) {
    if (error instanceof Refusal) return { ok: false, error: error.message };
    throw error;
  }
}
