import { markOfDocuments, note } from '../../formats/reading/objectNotes.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { getLastReading, getSourceNotes, readDigest } from '../../model/sourceDigest.ts';
import { findFieldById, getItemById } from '../../modelling/fieldIndex.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';

/**
 * What its source has lost since the common version, and the model still has, with all that is in it. The lines of foreign
 * keys count, too: nobody is told that they are lost with their tables.
 */
export const findLost = (model: Model, base: Model): ReadonlySet<Id> => {
  const lost = new Set<Id>();
  if (getLastReading(model) === getLastReading(base)) return lost;

  const notes = Object.values(getSourceNotes(model, model.id)).map(readDigest);
  const objects = listEntitiesAndViews(model);
  for (const object of [...objects, ...(model.definitions?.properties ?? [])]) {
    // Documents don't tell what there is no more. But a field that some lack isn't required any more.
    const isOfDocuments = listSources(model, object).some((source) => source.startsWith(markOfDocuments));
    const known = isOfDocuments ? getItemById(base, object.id) : undefined;
    const isLost = ({ id, required }: TreeItem): boolean =>
      notes.some(({ hasSaid }) => hasSaid(note(`kept ${id}`, true))) ||
      (known !== undefined && !required && findFieldById(known, id)?.required === true);
    const visit = (item: TreeItem): void => {
      if (isLost(item)) collectIds(item, lost);
      else [...(item.properties ?? []), ...(item.definitions?.properties ?? [])].forEach(visit);
    };
    visit(object);
  }
  for (const { id } of model.relationships ?? []) lost.add(id);
  const members = Map.groupBy(objects, ({ bucketId = '' }) => bucketId);
  for (const { id } of model.buckets ?? []) {
    const left = (members.get(id) ?? []).filter((item) => !lost.has(item.id));
    if (left.length === 0 || isElsewhere(model, left)) collectIds([{ id }, ...left], lost);
  }
  return lost;
};

/**
 * Whether the objects of a container are also in another one, where another source has them: a dump has nothing in common
 * with the one before it if the schema of all tables was renamed.
 */
const isElsewhere = (model: Model, members: readonly TreeItem[]): boolean => {
  const names = new Set(members.map((item) => getObjectName(item, 'technical')));
  const sources = new Set(members.flatMap((item) => listSources(model, item)));
  const twins = listEntitiesAndViews(model).filter(
    (item) =>
      names.has(getObjectName(item, 'technical')) && !listSources(model, item).some((source) => sources.has(source)),
  );
  return [...Map.groupBy(twins, ({ bucketId }) => bucketId).values()].some(({ length }) => length >= names.size);
};

const listSources = (model: Model, { id }: TreeItem): readonly string[] => Object.keys(getSourceNotes(model, id));
