/** For questions that are asked by trying: whether a file is there, or may be written. */
export const succeeds = (attempt: Promise<unknown>): Promise<boolean> =>
  attempt.then(
    () => true,
    () => false,
  );
