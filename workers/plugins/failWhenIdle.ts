/**
 * Fails if a plugin never calls its callback. Then this process has nothing left to do, which Node.js reports as long
 * as the channel to the application doesn't count as work.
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
