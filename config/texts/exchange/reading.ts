/** What the readers of documents, schemas and migration projects say about a file. */
export const readingTexts = {
  READING___CHILDREN_LEFT_OUT: 'What "${name}" holds was left out: this target has no nested fields. Normalization makes entities of them.',
  READING___CHOICE_REDUCED: 'Of the choice in "${name}" only the first subschema was kept.',
  READING___EMPTY_FILE: 'File is empty, no entity can be reversed',
  READING___NO_INDEXES: 'The script creates no index. Nothing else of it can become part of a model.',
  READING___N1QL_FAILURE: 'Error reading N1QL file',
  READING___N1QL_TITLE: 'Reverse-Engineer N1QL Indexes',
  READING___SHARD_KEY_REDUCED: 'The shard key of "${name}" has several fields. A model holds only the first.',
  READING___VALIDATOR_REDUCED: 'The validator of "${name}" has conditions that no property of a field can hold. They were left out.',
  READING___VIEW_WITHOUT_SOURCE: 'The view "${name}" was left out: it shows "${source}", which is none of the collections that were read.',
  READING___INDEX_LEFT_OUT: 'The index "${name}" was left out: the target has no such indexes, or one of its fields is not in the entity, or is in a definition that it uses twice.',
  READING___KEY_LEFT_OUT: 'The unique key "${name}" was left out: the target has none of several fields.',
  READING___RELATIONSHIP_LEFT_OUT: 'The relationship "${name}" was left out: one of its fields is not in the model.',
  READING___TOO_DEEP: 'What the file describes is nested too deeply to be read.',
  READING___TYPES_REDUCED: '"${name}" has values of several types (${types}), which this target does not allow. It became ${type}.',

  READING_DOCUMENTS___NO_DOCUMENT: 'A value that is no object is not a document, and was left out.',
  READING_DOCUMENTS___NO_DOCUMENTS: 'The file holds no document: a document is an object with keys.',
  READING_DOCUMENTS___PATTERN_FIELDS: 'Pattern Fields',
  READING_DOCUMENTS___SAMPLED: '${read} of ${total} documents were read, as the sampling options say.',
  READING_DOCUMENTS___TOO_DEEP: 'What is nested more than ${limit} levels deep was left out.',
  READING_DOCUMENTS___TOO_MANY_KEYS: 'There are too many different keys in "${path}". Those after the first ${limit} were left out.',

  READING_MONGOOSE___NO_SCHEMA: 'There is no "new Schema({ … })" in the file.',
  READING_MONGOOSE___UNKNOWN_MODEL: '"${name}" refers to the model "${model}", which is not in this file. They are joined only if its file is imported too.',
  READING_MONGOOSE___UNKNOWN_TYPE: 'The type of "${name}" is only known when the program runs: ${code}',
  READING_MONGOOSE___UNREADABLE: 'Left out, because it is only known when the program runs: ${code}',

  READING_MIGRATION___CALCULATED: 'The project does not tell the type of the calculated field "${name}". It became a text.',
  READING_MIGRATION___NO_PROJECT: 'There is no "project.content.collections" in the file, so it is no migration project.',

  READING_XSD___FILE_LEFT_OUT: 'The schema "${location}" was left out: ${reason}',
  READING_XSD___KEY_LEFT_OUT: 'The key "${name}" was left out: it names what is no field of an entity.',
  READING_XSD___NOT_A_SCHEMA: 'The file begins with <${name}>, where an XML Schema has <xs:schema>.',
  READING_XSD___NOT_XML: 'The file is not well-formed XML: ${fault}',
  READING_XSD___NOT_READ: '<${name}> has no counterpart in a model, and was left out.',
  READING_XSD___UNKNOWN_NAME: '"${name}" is declared in none of the files that were read.',
} as const;
