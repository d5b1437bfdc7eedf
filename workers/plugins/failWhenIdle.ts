/**
 * A plugin that forgets its callback leaves this process with nothing to do. Nobody need wait for it then: while the
 * channel to the application doesn't count as work, Node.js itself tells that nothing more can happen.
 */
export const failWhenIdle = async <Result>(answer: Promise<Result>): Promise<Result> => {
  const idle = Promise.withResolvers<never>();
  const fail = () =>
    idle.reject(new Error('The plugin stopped without an answer. Look for a newer version of it, or tell its maker.'));
  process.once('beforeExit', fail);
  process.channel?.unref();
  try {
    return await Promise.race([answer, idle.promise]);
  } finally {
    process.off('beforeExit', fail);
    process.channel?.ref();
  }
};
