import { memoizeWith, rememberLastTwo } from '../../common/memoize.ts';
import type { Definition, Definitions, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit, withChanges } from '../../model/objects.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { getShownDefinition } from '../references/chains.ts';
import { createRefText } from '../references/definitions.ts';
import { resolvePolyglotReference } from '../references/polyglot.ts';
import { isReferenceToPolyglot } from '../references/referenceKinds.ts';
import { mapIdPaths } from './mapIdPaths.ts';

/**
 * An object of a derived model, or its block of definitions, with everything that it shows, as if the model were an
 * ordinary one. For code that only reads. Paths fit only when all objects are read like this. Each result is
 * remembered.
 */
export const asOwnItem = <Item extends TreeItem>(model: Model, item: Item): Item => {
  const { collections, definitions, vodaravoDefinitions } = model;
  const steps = collections && listSteps(collections, definitions);
  const direct = steps ? shortenPaths(item, steps) : item;
  if (!vodaravoDefinitions?.properties?.length) return resolve(model, direct) as Item;

  const whole = item === definitions ? resolveAll(direct, vodaravoDefinitions) : resolve(model, direct);
  return bind(whole, vodaravoDefinitions, definitions, model.id) as Item;
};

/**
 * The steps that paths take below an entity that stands for a definition, which may itself stand for another one.
 * Nothing if there is no such entity.
 */
const listSteps = memoizeWith(
  (collections: readonly TreeItem[], definitions: Definitions | undefined): ReadonlySet<string> | undefined => {
    const list = (items: readonly TreeItem[] = []): readonly string[] =>
      items.flatMap((item) => (isReference(item) && item.ref ? toStep(item.id, item.ref) : []));
    const steps = list(collections);
    return steps.length > 0 ? readSteps([...steps, ...list(definitions?.properties)].join('\n')) : undefined;
  },
);

const toStep = (id: Id = '', definitionId: Id = ''): string => `${id} ${definitionId}`;

/** The same steps are the same object after an edit, so nothing has to be computed anew. */
const readSteps = rememberLastTwo((steps: string): ReadonlySet<string> => new Set(steps.split('\n')));

/** Leads paths directly to the fields of such an entity, since it has them itself now. */
const shortenPaths = memoizeWith((item: TreeItem, steps: ReadonlySet<string>): TreeItem =>
  mapIdPaths(item, (path) => {
    const end = path.findIndex((id, place) => !steps.has(toStep(id, path[place + 1])));
    return end > 0 ? path.toSpliced(1, end) : path;
  }),
);

const resolve = (model: Model, item: TreeItem): TreeItem => {
  const isResolved = isReferenceToPolyglot(item) || ('collectionName' in item && isReference(item));
  const definition = isResolved && getDefinitionByReference(item, model, 'stored');
  if (!definition) return item;

  return 'collectionName' in item
    ? resolveAsEntity(
        item,
        isReference(definition) ? (getShownDefinition(model, definition) as Definition) : definition,
      )
    : resolveOnce(item, definition);
};

/**
 * An entity may stand for a definition that is a field, or that was converted like one. Marks of keys are removed,
 * since the entity itself is no part of keys.
 */
const resolveAsEntity = memoizeWith((entity: TreeItem, definition: Definition): TreeItem => {
  const marks = getCompositeKeywords(definition).filter(
    (keyword) => typeof getProperty(definition, keyword) === 'boolean',
  );
  const ofField = ['name', 'childType', 'required', 'compositeKey', ...marks];
  return { ...omit(resolvePolyglotReference(entity, definition), ofField), type: 'object' };
});

const resolveOnce = memoizeWith(resolvePolyglotReference);

const resolveAll = memoizeWith((block: TreeItem, polyglot: Definitions): TreeItem => {
  const properties = mapList(block.properties ?? [], (field) => {
    const definition = isReferenceToPolyglot(field) && indexById(polyglot.properties).get(field.ref ?? '');
    return definition ? (resolveOnce(field, definition) as Field) : field;
  });
  return withChanges(block, { properties });
});

/**
 * Adapts references: paths no longer pass through the definitions of entities, and references lead to the model's own
 * definitions.
 */
const bind = memoizeWith(
  (item: TreeItem, polyglot: Definitions, own: Definitions | undefined, modelId: Id): TreeItem => {
    const isEntity = (id = ''): boolean =>
      indexById(polyglot.properties).get(id)?.definitionEntityType === 'collection';
    const derivedDefinitions = findDerivedDefinitions(own ?? polyglot);
    const toOwn = (path: IdPath): IdPath => {
      if (path[1] === polyglot.id || !path.some((id) => isEntity(id) || derivedDefinitions.has(id))) return path;
      const steps = path.filter((id) => !isEntity(id)).map((id) => derivedDefinitions.get(id)?.id ?? id);
      return steps.filter((id, index) => id !== steps[index - 1]);
    };
    const toOwnReference = <Any extends TreeItem>(field: Any): Any => {
      const { refIdPath, refType, referenceDiff } = field;
      // A reference with differences still needs the polyglot definition.
      if (referenceDiff) return field;
      if (refType === 'internal' && refIdPath?.[1] === polyglot.id) {
        // The entity now has all definitions of the one that it was derived from.
        return { ...field, refIdPath: [item.id, item.definitions?.id ?? '', ...refIdPath.slice(4)] };
      }
      return { ...field, ...findOwnReference({ id: modelId, definitions: own }, field) };
    };

    return mapFieldsBelow(mapIdPaths(item, toOwn), toOwnReference);
  },
);

/**
 * The properties that turn a reference to a polyglot definition into one to the model's own definition that was derived
 * from it. Undefined if there is none.
 */
export const findOwnReference = (
  { id: modelId, definitions }: Pick<Model, 'id' | 'definitions'>,
  reference: TreeItem,
): Pick<Field, 'refType' | 'ref' | 'refIdPath' | '$ref'> | undefined => {
  const derived = isReferenceToPolyglot(reference) ? findOwnDefinition(definitions, reference.ref) : undefined;
  if (!definitions || !derived) return undefined;
  const { id, name = '' } = derived;
  return { refType: 'model', ref: id, refIdPath: [modelId, definitions.id, id], $ref: createRefText('model', [name]) };
};

/**
 * The definition of a reference, with its name in this model: the model may have derived a definition of its own from a
 * polyglot one.
 */
export const findNamedDefinition = (
  { definitions }: Pick<Model, 'definitions'>,
  reference: TreeItem,
  definition: TreeItem | undefined,
): TreeItem | undefined => {
  const own = findOwnDefinition(definitions, definition?.id);
  // The model's own definition is itself a reference to the polyglot one.
  return own && own.id !== reference.id ? own : definition;
};

const findOwnDefinition = (definitions: Definitions | undefined, polyglotId: Id = ''): Field | undefined =>
  definitions && findDerivedDefinitions(definitions).get(polyglotId);

const findDerivedDefinitions = memoizeWith(
  ({ properties = [] }: Definitions): ReadonlyMap<Id, Field> =>
    new Map(
      properties
        .filter(isReferenceToPolyglot)
        .toReversed()
        .map((field) => [field.ref ?? '', field]),
    ),
);
