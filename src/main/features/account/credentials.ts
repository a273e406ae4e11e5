const MAX_EMAIL = 254;
const MAX_PASSWORD = 4096;
// One "@", and a dot inside the domain.
const emailForm = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

/** The address without surrounding blanks and the password as typed, or null when they cannot be a sign-in. */
export function readCredentials(input: unknown): { email: string; password: string } | null {
  const { email, password } = (input ?? {}) as Record<string, unknown>;
  if (typeof email !== 'string' || typeof password !== 'string') return null;
  const address = email.trim();
  if (address.length > MAX_EMAIL || !emailForm.test(address)) return null;
  return password && password.length <= MAX_PASSWORD ? { email: address, password } : null;
}
