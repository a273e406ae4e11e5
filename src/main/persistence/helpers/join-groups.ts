/**
 * Makes one object of several groups of operations. A name that two groups have does not compile, and neither does a
 * use of the result as something whose operations are not all there.
 */
export function joinGroups<const Groups extends readonly object[]>(
  ...groups: Groups & WithoutRepeats<Groups>
): Joined<Groups> {
  return Object.assign({}, ...groups);
}

type WithoutRepeats<Groups, Taken = never> = Groups extends readonly [infer First, ...infer Rest]
  ? readonly [
      [keyof First & Taken] extends [never] ? First : { operationExistsAlready: keyof First & Taken },
      ...WithoutRepeats<Rest, Taken | keyof First>,
    ]
  : readonly [];

type Joined<Groups> = Groups extends readonly [infer First, ...infer Rest] ? First & Joined<Rest> : unknown;
