/*
 * Turns a comparison of two models into the delta from which scripts are written. Both models are
 * first brought into a form with their own content, then objects with the same id are compared
 * group by group. What must change along with those differences is added next, and only then are
 * the lists cut down to objects that are new, gone or different. The work is a generator that
 * yields between steps; findChanges runs it through at once, and both ways give the same result.
 */
import { atOnce, type Sliced } from '../../common/breathe.ts';
import { deltaGroups, type DeltaGroups, listObjects } from '../../formats/delta/delta.ts';
import type { DeltaToWrite, Difference } from '../../formats/delta/nodes.ts';
import { listWrittenDialects } from '../../config/writtenDialect.ts';
import { markRefused } from '../../formats/sql/writing/providers/mssql/cascades.ts';
import { listSourcesOfView } from '../../formats/sql/writing/renameInQueries.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getDialectRules } from '../../modelling/columnTypes/dialectRules.ts';
import { convertReferenceToAttribute } from '../../modelling/convert/references.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { joinEdges } from '../../modelling/relationships/edges.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import type { Comparison } from '../visual/comparison.ts';
import { compareObject } from './compareObject.ts';
import { findFollowers } from './findFollowers.ts';
import { markKeyFaults } from './markKeyFaults.ts';
import { withoutRepeatedTypes } from './withoutRepeatedTypes.ts';

export interface DeltaOptions {
  /** Fields in another order are no difference. That of objects never is. */
  readonly ignoreOrder?: boolean | undefined;
}

/** What has become of the left model on the way to the right one. */
export const findChanges = (comparison: Comparison, options?: DeltaOptions): DeltaToWrite =>
  atOnce(findChangesInSlices(comparison, options));

/** The same in slices, between which the window can react. */
export function* findChangesInSlices(comparison: Comparison, { ignoreOrder }: DeltaOptions = {}): Sliced<DeltaToWrite> {
  const { target, left, right, rightAsNamed = right.model, options } = comparison;
  const old = withOwnItems(target, left.model);
  yield;
  const whole = withoutRepeatedTypes(target, { old, new: withOwnItems(target, rightAsNamed) });
  yield;
  const models = yield* markKeyFaults(comparison, whole);
  const comparing = { target, models, ignoreExtraProperties: options.ignoreExtraProperties, ignoreOrder };
  const differences = new Map<Id, Difference>();
  for (const group of deltaGroups) {
    // Only objects in both versions are compared here. One without a partner gets no entry in the
    // map of differences, and is recognised further down by its missing id.
    const before = indexById<TreeItem>(listObjects(models.old, group));
    for (const item of listObjects(models.new, group)) {
      const old = before.get(item.id);
      const difference = old && compareObject(comparing, categories[group], { old, new: item });
      if (difference) differences.set(item.id, difference);
      yield;
    }
  }
  // The list is empty if the application writes no dialect for the target, and then all three
  // flags below are false.
  const rules = listWrittenDialects(target).map(getDialectRules);
  const followers = findFollowers(models, differences, {
    remakesKeys: rules.length > 0,
    remakesTables: rules.some(({ remakesTables }) => remakesTables),
    hasKeyNamesInSchema: rules.some(({ hasKeyNamesInSchema }) => hasKeyNamesInSchema),
  });
  // Followers are worked out from the direct differences, so they come after the loop. Overwriting
  // an entry loses nothing: for a table that already differs, findFollowers keeps the keywords and
  // adds to the field ids.
  for (const [id, difference] of followers) differences.set(id, difference);
  yield;

  const groups = deltaGroups.map((group) => {
    const old = listObjects(models.old, group);
    const present = listObjects(models.new, group);
    // Takes the list of the other version, to tell what has no partner there. With a and b before,
    // b and c now, and no difference in b, old is [a] and new is [c]. If b differs, old is [a, b]
    // and new is [b, c].
    const isChanged = (others: readonly TreeItem[]) => (item: TreeItem) =>
      differences.has(item.id) || !indexById(others).has(item.id);
    return [group, { old: old.filter(isChanged(present)), new: present.filter(isChanged(old)) }];
  });
  // The delta holds both whole models under old and new, next to the shortened lists of each
  // group, so unchanged objects can still be looked up.
  return {
    target,
    delta: { ...models, ...(Object.fromEntries(groups) as DeltaGroups) },
    differences,
    findRead: listSourcesOfView,
    isMatchedByName: (options.matching ?? 'id') !== 'id',
  };
}

const categories = {
  containers: 'bucket',
  entities: 'collection',
  views: 'view',
  relationships: 'relationship',
  definitions: 'field',
} as const satisfies Readonly<Record<keyof DeltaGroups, ItemCategory>>;

/**
 * The delta shows all content of polyglot definitions, since the writers of scripts know nothing of polyglot models.
 */
const withOwnItems = (target: TargetConfigs, model: Model): Model => {
  const { buckets, collections, views, relationships, graphConnections, definitions, vodaravoDefinitions } = model;
  // Fields are searched for references to polyglot definitions only if the model has such
  // definitions. Otherwise asOwnItem alone is enough.
  const isDerived = Boolean(vodaravoDefinitions?.properties?.length);
  const replace = (field: Field): Field =>
    isReferenceToPolyglot(field) ? convertReferenceToAttribute(target, field, model) : field;
  const own = <Item extends TreeItem>(item: Item): Item =>
    isDerived ? mapFieldsBelow(asOwnItem(model, item), replace) : asOwnItem(model, item);
  const mark = (list: readonly RelationshipRecord[]): readonly RelationshipRecord[] =>
    listWrittenDialects(target).some((dialect) => getDialectRules(dialect).hasActions) ? markRefused(list) : list;
  // Edges are converted before the relationships, since joinEdges must get them with their own
  // fields.
  const edges = graphConnections && mapList(graphConnections, own);
  // A list that the model lacks is not added as an empty or undefined one.
  return withChanges(model, {
    ...(buckets && { buckets: mapList(buckets, own) }),
    ...(collections && { collections: mapList(collections, own) }),
    ...(views && { views: mapList(views, own) }),
    // An edge of a graph changes with its fields, too.
    ...(relationships && { relationships: joinEdges({ graphConnections: edges }, mark(mapList(relationships, own))) }),
    ...(definitions && { definitions: own(definitions) }),
  });
};
