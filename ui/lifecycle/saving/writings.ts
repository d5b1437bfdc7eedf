const writings = new Set<Promise<unknown>>();

/** Until it is done, the window doesn't know yet what the file of its model is like. */
export const trackWriting = async <Result>(writing: Promise<Result>): Promise<Result> => {
  writings.add(writing);
  try {
    return await writing;
  } finally {
    writings.delete(writing);
  }
};

/** Whether the open model is being written. */
export const isWriting = (): boolean => writings.size > 0;
