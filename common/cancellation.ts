/**
 * What an awaited call ends with when the person, or the code that waits, gave it up. Nothing went wrong:
 * whoever catches it says nothing and shows nothing. It crosses between processes as any other error does.
 */
export const createCancellation = (message = 'Cancelled'): Error =>
  Object.assign(new Error(message), { code: cancelledCode });

export const isCancellation = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && error.code === cancelledCode;

const cancelledCode = 'CANCELLED';

/** A dialog that is cancelled answers with nothing. */
export const orCancel = <Answer>(answer: Answer | undefined): Answer => {
  if (answer === undefined) throw createCancellation();
  return answer;
};
