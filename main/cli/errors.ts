/** What commands answer to arguments that they can't work with. A text that ends in a blank is followed by the value. */
export const errors = {
  MULTIPLE_VALUES: 'Only one value is possible for the option ',
  EXIST_TARGET: 'There is no such target. Is its plugin installed? ',
  NO_FILE_SPECIFIED: 'Name what is to be read, with --file or --files.',
  IMPORT_CANCELLED: 'The model has objects of the same names, so nothing was imported.',
  WAITS_FOR_NOTHING: 'The command has stopped before its work was done: it waited for an answer that cannot come.',
  COMPARE_MODELS_FILE_NOT_FOUND: 'There is no model at ${path}',
} as const;
