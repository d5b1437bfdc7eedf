/**
 * Holds what a person reads before and after entities are embedded in each other. The strings have
 * plain quotes, so `${count}` and the like stay in them as placeholders to be filled later. The
 * further example begins with a comma because it continues the first: “A” will hold “B”, which
 * will hold “C”.
 */
export const denormalizationTexts = {
  DENORMALIZATION___ACTION: 'Denormalize',
  DENORMALIZATION___CUT_SHORT: 'These would have become too large, and got fewer levels: ${names}',
  DENORMALIZATION___EMBEDDING: 'Embedding along the relationships...',
  DENORMALIZATION___EXAMPLE: 'For example, “${outer}” will hold “${inner}”',
  DENORMALIZATION___EXAMPLE_FURTHER: ', which will hold “${inner}”',
  DENORMALIZATION___FORESEEN: 'This copies up to ${count} fields.',
  DENORMALIZATION___FORESEEN_SIZE: 'This copies up to ${count} fields, and the model grows by about ${size} MB.',
  DENORMALIZATION___LOST_NAMES: 'These relationships are documents now, which have no place for their names: ${names}',
  DENORMALIZATION___TOO_MUCH: 'This would copy up to ${count} fields, more than a model can take. Choose fewer entities or fewer cascading levels.',
  DENORMALIZATION___NOTHING: 'There is nothing to embed. Choose a relationship and the entities at both its ends.',
  DENORMALIZATION___TWO_WAY_HINT: 'What is embedded keeps a reference to where it went.',
} as const;
