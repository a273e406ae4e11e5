/**
 * The three kinds of bridge method. A bridge is one list of methods; the page's object, the main
 * process's handlers and the test doubles are all derived from it.
 */
type Signature = (...args: never[]) => unknown;

interface Method<Kind extends string = string, S extends Signature = Signature> {
  kind: Kind;
  /** Never set: it only carries the type. */
  signature?: S;
}

/** Called by the page, answered by the main process. */
export const request = <S extends Signature>(): Method<'request', S> => ({ kind: 'request' });
/** Told by the page, not answered. */
export const notice = <S extends Signature>(): Method<'notice', S> => ({ kind: 'notice' });
/** Told by the main process; the signature is that of the page's listener. */
export const subscription = <S extends Signature>(): Method<'subscription', S> => ({ kind: 'subscription' });

type BridgeGroup = Record<string, Method>;
export type Bridge = Record<string, BridgeGroup>;

type UnionToIntersection<U> = (U extends unknown ? (value: U) => void : never) extends (value: infer I) => void
  ? I
  : never;

/** All methods of a bridge in one record, as the page sees them. */
export type Methods<B extends Bridge> = UnionToIntersection<B[keyof B]>;

type PageMethod<M> =
  M extends Method<'request', infer S>
    ? (...args: Parameters<S>) => Promise<Awaited<ReturnType<S>>>
    : M extends Method<'notice', infer S>
      ? (...args: Parameters<S>) => void
      : M extends Method<'subscription', infer S>
        ? (listener: S) => () => void
        : never;

/** The object a page finds as its bridge. */
export type PageBridge<B extends Bridge> = { [Name in keyof Methods<B>]: PageMethod<Methods<B>[Name]> };

/** What the main process must answer for one group; leaving a method out does not compile. */
export type Handlers<Group, Caller> = {
  [Name in keyof Group as Group[Name] extends Method<'subscription'> ? never : Name]: Group[Name] extends Method<
    string,
    infer S
  >
    ? (caller: Caller, ...args: Parameters<S>) => ReturnType<S> | Promise<Awaited<ReturnType<S>>>
    : never;
};

export type BridgeHandlers<B extends Bridge, Caller> = { [Group in keyof B]: Handlers<B[Group], Caller> };

/** What the main process can tell a page: the name of each subscription with its listener's arguments. */
export type Broadcasts<B extends Bridge> = {
  [Name in keyof Methods<B> as Methods<B>[Name] extends Method<'subscription'>
    ? Name
    : never]: Methods<B>[Name] extends Method<string, infer S> ? Parameters<S> : never;
};
