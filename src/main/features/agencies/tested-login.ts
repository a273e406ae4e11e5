import { isDeepStrictEqual } from 'node:util';

const VALID_MS = 5 * 60 * 1000;

/** The login that has last passed its test: only exactly this one can be saved, for five minutes. In memory alone. */
export interface TestedLogin<Login, Proof> {
  fill(login: Login, proof: Proof): void;
  clear(): void;
  /** What the test has found out, if it was this login and not too long ago. */
  proofFor(login: Login): { proof: Proof } | null;
  current(): Login | null;
}

export function createTestedLogin<Login, Proof = null>(): TestedLogin<Login, Proof> {
  let tested: { login: Login; proof: Proof; atMs: number } | null = null;
  const valid = () => (tested && Date.now() - tested.atMs <= VALID_MS ? tested : null);
  return {
    fill: (login, proof) => {
      tested = { login, proof, atMs: Date.now() };
    },
    clear: () => {
      tested = null;
    },
    proofFor: (login) => {
      const found = valid();
      return found && isDeepStrictEqual(found.login, login) ? { proof: found.proof } : null;
    },
    current: () => valid()?.login ?? null,
  };
}
