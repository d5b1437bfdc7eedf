/**
 * Freezes a value and all that it holds. What is frozen already was frozen whole, so an edit costs only what it made.
 */
export const freezeDeep = (value: unknown): void => {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return;
  const prototype: unknown = Object.getPrototypeOf(value);
  if (prototype !== Object.prototype && prototype !== Array.prototype) return;

  Object.freeze(value);
  for (const member of Object.values(value)) freezeDeep(member);
};
