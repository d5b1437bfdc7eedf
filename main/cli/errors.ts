/** What commands answer to arguments that they can't work with. A text that ends in a blank is followed by the value. */
export const errors = {
  MULTIPLE_VALUES: 'Only one value is possible for the option ',
  EXIST_TARGET: 'There is no such target. Is its plugin installed? ',
  NO_FILE_SPECIFIED: 'Name what is to be read, with --file or --files.',
  CONNECTION_WAS_MISSED: 'Name the connection, with --connectName or --connectFile.',
  NO_SUCH_CONNECTION: 'The target has no saved connection of the name ',
  SEVERAL_CONNECTIONS: 'Several saved connections have the same name. Rename one of those that are called ',
  DISABLED_CONNECTION: 'This connection is disabled: ',
  NO_INSTANCE: 'No database instance can be read for the target ',
  NO_JSON_OBJECT: 'An object in JSON is expected for the option ',
  NOT_POSITIVE: 'The options samplingValue and timeout take a number above 0.',
  NO_DATABASES: 'The server lists no database, or not the one of --selectedDb.',
  NO_BUCKETS: 'None of the containers on the server can be read.',
  NOT_ON_SERVER: 'The server has no such object: ',
  IMPORT_CANCELLED: 'The model has objects of the same names, so nothing was imported.',
  WAITS_FOR_NOTHING: 'The command has stopped before its work was done: it waited for an answer that cannot come.',
  COMPARE_MODELS_FILE_NOT_FOUND: 'There is no model at ${path}',
} as const;
