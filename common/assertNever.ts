/** Ends a switch over a union: the compiler refuses the call as soon as a member is left out. */
export const assertNever = (value: never): never => {
  throw new Error(`Nothing handles ${JSON.stringify(value)}`);
};
