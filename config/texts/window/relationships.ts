/** Why a relationship is no key in the database. They follow a name or a colon. */
export const relationshipsTexts = {
  RELATIONSHIP___NO_END: 'an end is missing',
  RELATIONSHIP___NO_FIELD: 'no ${field} of ${entity} is joined',
  RELATIONSHIP___NO_COLUMN: '${field} is a part of ${column}, and no column itself',
  RELATIONSHIP___UNPAIRED: 'each column of ${parent} needs one of ${child}',
  RELATIONSHIP___PART_OF_KEY: 'the key of ${parent} also has ${columns}',
  RELATIONSHIP___NO_KEY: '${columns} is not a key of ${parent}',
  RELATIONSHIP___OTHER_TYPE: '${child} is ${childType}, and ${parent} is ${parentType}',
  RELATIONSHIP___SAME_NAME: 'another foreign key is called ${name}, too',
  RELATIONSHIP___SAME_KEY: '${name} is the same key',
  RELATIONSHIP___NEVER_EMPTY: '${action} empties ${column}, which needs a value',
} as const;
