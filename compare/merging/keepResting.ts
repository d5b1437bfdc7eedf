/*
 * Merges notes in three steps: it collects those of both sides and of the base into maps, joins
 * them by id for each item of the merged model, and writes the result back. Collecting and writing
 * share one walk over the model, so both reach the same items.
 */
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapFieldsBelow, mapTrees } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { listRows, recordOrEmpty } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';

/**
 * What either side has noted of fields that other models and files lack for now, the merged model notes, too, unless the
 * other side has settled it since the common version.
 */
export const keepResting = (model: Model, sides: readonly Model[], base?: Model): Model => {
  const [left = noNotes, right = noNotes] = sides.map(collectNotes);
  if (left.size + right.size === 0) return model;

  const former = base ? collectNotes(base) : noNotes;
  return changeItems(model, (item) =>
    noteNames.reduce((noted, name) => {
      const key = `${name} ${item.id}`;
      const [own, other, before] = [left, right, former].map((notes) => notes.get(key));
      // An id that both sides have keeps its place from the left and its row from the right. One
      // that the base has, too, needs both sides to stay.
      const joined = [...new Map([...(own ?? []), ...(other ?? [])])].filter(
        ([id]) => !before?.has(id) || (own?.has(id) && other?.has(id)),
      );
      // Without a note on either side, the item keeps what the merged model has.
      if (!own && !other) return noted;
      const value = name === 'missingFields' ? Object.fromEntries(joined) : joined.map(([, row]) => row);
      return withNote(noted, name, value);
    }, item),
  );
};

const noteNames = ['restingDifferences', 'restingRelationships', 'missingFields'];

/** By the note and the item that has it. */
type Notes = ReadonlyMap<string, ReadonlyMap<Id, unknown>>;

const noNotes: Notes = new Map();

const collectNotes = (model: Model): Notes => {
  const found = new Map<string, ReadonlyMap<Id, unknown>>();
  // Only the visit matters here: the items return unchanged, and the resulting model is dropped.
  changeItems(model, (item) => {
    for (const name of noteNames) {
      const note = item.quorvelanMeta?.[name];
      const rows = listRows(note).map((row) => [String(row['id']), row] as const);
      const entries = name === 'missingFields' ? Object.entries(recordOrEmpty(note)) : rows;
      if (entries.length > 0) found.set(`${name} ${item.id}`, new Map(entries));
    }
    return item;
  });
  return found;
};

/**
 * The model itself can have notes, too, and is passed to `change` last.
 */
const changeItems = (model: Model, change: <Item extends TreeItem>(item: Item) => Item): Model =>
  change(mapTrees(model, (item) => mapFieldsBelow(change(item), change<Field>)) as TreeItem) as Model;
