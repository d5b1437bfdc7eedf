import { type Db, type Document, MongoServerError } from 'mongodb';

/** Creates an index, and replaces one that differs. If the new one can't be created, the old one is restored. */
export const updateIndex = async (database: Db, { createIndexes: name, indexes: [index] }: Document): Promise<void> => {
  const listIndexes = () => database.collection(name).indexes({ bsonRegExp: true });
  const dropped: Document[] = [];
  for (;;) {
    try {
      await database.command({ createIndexes: name, indexes: [index] });
      break;
    } catch (error) {
      const old = isConflict(error) && (await listIndexes()).find((each) => isInPlaceOf(each, index, error));
      if (!old) {
        if (dropped.length > 0) await database.command({ createIndexes: name, indexes: dropped });
        throw error;
      }
      await database.command({ dropIndexes: name, index: old.name });
      dropped.push(old);
    }
  }
  const made = (await listIndexes()).find((each) => each.name === index.name);
  if (made && Boolean(made.hidden) !== Boolean(index.hidden))
    await database.command({ collMod: name, index: { name: made.name, hidden: !made.hidden } });
};

/** `IndexOptionsConflict` and `IndexKeySpecsConflict`. */
const isConflict = (error: unknown): error is MongoServerError =>
  error instanceof MongoServerError && [85, 86].includes(Number(error.code));

/**
 * Whether an index has to be replaced: it has the same name, or is the one with the same keys that the server names.
 * Others with the same keys may stay.
 */
const isInPlaceOf = ({ name = '', key }: Document, index: Document, { message }: Error): boolean =>
  name === index['name'] ||
  (message.includes(name) && JSON.stringify(Object.entries(key)) === JSON.stringify([...index['key']]));
