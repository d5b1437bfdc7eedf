/** Rejects when the work takes longer than that. The work itself can't be stopped, and may still come to its end. */
export const withTimeLimit = async <Result>(
  work: Promise<Result>,
  milliseconds: number,
  reason = 'This took too long.',
): Promise<Result> => {
  const late = Promise.withResolvers<never>();
  const timer = setTimeout(() => late.reject(Object.assign(new Error(reason), { code: 'ETIMEDOUT' })), milliseconds);
  try {
    return await Promise.race([work, late.promise]);
  } finally {
    clearTimeout(timer);
  }
};
