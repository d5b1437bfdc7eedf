import { print } from '../writing/javaScript.ts';

/**
 * Creates a collection or a view only if the database lacks it, so that an update can run on any database, more than
 * once.
 */
export const ifMissing = (name: string, creation: string): string =>
  `if (!db.getCollectionNames().includes(${print(name)})) ${creation}`;

/**
 * Only the server knows whether an index differs: it refuses to make one in the place of another. Where scripts are
 * applied, `workers/databases/mongoDb/updateIndex.ts` does the same through the driver.
 */
export const updateIndexFunction = `\
// Makes an index, in place of one that differs. If it can't be made, that one comes back.
function updateIndex(collectionName, keys, options) {
    const collection = db.getCollection(collectionName);
    const dropped = [];
    for (;;) {
        try {
            collection.createIndex(keys, options);
            break;
        } catch (error) {
            const isInItsPlace = ({ name, key }) =>
                name === options.name || (error.message.includes(name) && JSON.stringify(key) === JSON.stringify(keys));
            const old = [85, 86].includes(error.code) ? collection.getIndexes().filter(isInItsPlace) : [];
            if (old.length === 0) {
                if (dropped.length > 0) db.runCommand({ createIndexes: collectionName, indexes: dropped });
                throw error;
            }
            collection.dropIndex(old[0].name);
            dropped.push(old[0]);
        }
    }
    const made = collection.getIndexes().find(({ name }) => name === options.name);
    if (made && Boolean(made.hidden) !== Boolean(options.hidden)) {
        db.runCommand({ collMod: collectionName, index: { name: made.name, hidden: !made.hidden } });
    }
}`;
