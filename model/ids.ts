import { NIL, v5 as uuidFromText, validate } from 'uuid';

/** A UUID in its text form. Ids are unique within a model. */
export type Id = string;

/** The ids from a root list of the model down to an item; model-wide definitions begin with the model's id. */
export type IdPath = readonly Id[];

/** From old ids to new ones, of items that were copied or converted. Other ids stay. */
export type IdMap = Readonly<Record<Id, Id>>;

type IdSource = () => Id;

const drawRandomId: IdSource = () => crypto.randomUUID();

let drawId = drawRandomId;

/** Every new id of the application comes from here, so that a test can foretell them all. */
export const getNewGuid = (): Id => drawId();

/** For tests: draws ids from the given source while the task runs. */
export const withIdSource = <Result>(source: IdSource, task: () => Result): Result => {
  const previous = drawId;
  drawId = source;
  try {
    return task();
  } finally {
    drawId = previous;
  }
};

/** Runs a task whose new ids must come out the same each time that it is run for this item. */
export const withIdsOf = <Result>(id: Id, task: () => Result): Result => {
  let count = 0;
  return withIdSource(() => getAssociatedId(`new ${(count += 1)}`, id), task);
};

/**
 * An id that comes out the same whenever it is derived from the same two texts.
 * @param name what is derived, for example the id of the diagram view that a relationship is drawn in
 * @param id the item that it is derived from
 */
export const getAssociatedId = (name: string, id: Id): Id => {
  // Both may come from a file that another program wrote.
  if (typeof name !== 'string') throw new Error(describeWrongText('Namespace', name, name, id));
  if (typeof id !== 'string') throw new Error(describeWrongText('Id', id, name, id));

  return uuidFromText(name, validate(id) ? id : uuidFromText(id, NIL));
};

const describeWrongText = (subject: string, value: unknown, name: unknown, id: unknown): string =>
  `getAssociatedId: ${subject} for generation of association id must be "string", but got "${typeof value}".` +
  ` Namespace: "${String(name)}", id: "${String(id)}"`;
