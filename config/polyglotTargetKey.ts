/** The key of the target for models without a database, as stored models have it. */
export const polyglotTargetKey = 'Vodaravo';
