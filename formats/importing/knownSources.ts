import { withoutDate } from '../../common/fileName.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { indexById } from '../../model/indexById.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { digestStatement, digestValue, findEntry, getSourceNotes, type Statement } from '../../model/sourceDigest.ts';
import type { ModelParts } from '../reading/reader.ts';
import { markOfDocuments, note, placeOf } from '../reading/objectNotes.ts';
import { listNames } from './namesOfModel.ts';
import type { AboutFile } from './joining.ts';
import { describeName } from './statements.ts';

// A dump has another date in its name each night, or even another name, and two projects may have a `schema.sql` each. So
// a source is known by its name and by what it has.

interface ReadSource extends AboutFile {
  readonly path: string;
  readonly parts: ModelParts;
}

export interface SourceFinder {
  /** Returns the mark under which the model notes what a file says. */
  readonly find: (file: ReadSource) => string;
  /** How many objects of the file have been read from the same source before. */
  readonly countKnown: (file: ReadSource) => number;
}

/**
 * A file was read before if only the date in its name differs, and it has an object in common with that source. So was a
 * script with another name, if it has nearly all objects of that source, and those are more than a handful. The same goes
 * for one in another folder: two projects may share a table. A script of the application may have the model's names, and
 * would let the next dump double what people have renamed. So it only follows another one.
 */
export const createSourceFinder = (model: Model): SourceFinder => {
  const { sizes, sources } = listKnown(model);
  /** The sources of this import by their paths, since several files may have one name. */
  const found = new Map<string, string>();
  const taken = new Set<string>();

  const isInFolder = (source: string, folder: string | undefined): boolean => {
    const noted = findEntry(getSourceNotes(model, model.id)[source] ?? '', placeOf('folder'));
    return !noted || !folder || noted === digestStatement(note('folder', folder));
  };

  const wasWritten = (source: string): boolean =>
    findEntry(getSourceNotes(model, model.id)[source] ?? '', placeOf('written')) !== '';

  const findKnown = (file: ReadSource) => {
    const { isOfDatabase, isWritten, folder, sourceContainers } = file;
    const shared = listObjects(file).flatMap(
      (item) => sources.get(printPlace(item, sourceContainers?.get(item.id))) ?? [],
    );
    const counts = [...Map.groupBy(shared, String)].map(([source, { length }]) => ({ source, count: length }));
    const free = counts.filter(({ source }) => !taken.has(source)).toSorted((one, other) => other.count - one.count);
    const isRenamed = ({ source, count }: { readonly source: string; readonly count: number }): boolean =>
      Boolean(isOfDatabase) &&
      (!isWritten || wasWritten(source)) &&
      !source.startsWith(markOfFiles) &&
      count > aHandful &&
      count >= (sizes.get(source) ?? 0) * mostOfIt;
    const mark = getMark(file);
    return free.find(({ source }) => source.startsWith(mark) && isInFolder(source, folder)) ?? free.find(isRenamed);
  };
  const nameNew = (file: ReadSource): string => {
    const mark = getMark(file);
    let name = mark;
    // A script may only change the tables of others.
    const isTaken = (): boolean => taken.has(name) || (sizes.has(name) && listObjects(file).length > 0);
    for (let number = 2; isTaken(); number += 1) name = `${mark}${number}`;
    return name;
  };
  return {
    find: (file) => {
      const place = withoutDate(file.path);
      const source = found.get(place) ?? findKnown(file)?.source ?? nameNew(file);
      found.set(place, source);
      taken.add(source);
      return source;
    },
    countKnown: (file) => findKnown(file)?.count ?? 0,
  };
};

const listObjects = ({ parts }: ReadSource): readonly TreeItem[] => [
  ...listEntitiesAndViews(parts),
  ...(parts.definitions ?? []),
];

const getMark = ({ path, sourceName = path, isOfDatabase, isOfDocuments }: ReadSource): string => {
  // A schema and its documents are often both called after their entity.
  const markOfKind = isOfDatabase ? '' : isOfDocuments ? markOfDocuments : markOfFiles;
  return markOfKind + digestValue(withoutDate(sourceName));
};

const aHandful = 5;
const mostOfIt = 0.9;

/** Files with documents or schemas are no dumps, although they may describe the same objects. */
const markOfFiles = '.';

/** Whether a source is a file that describes documents, and has none. */
export const isOfSchema = (source: string): boolean =>
  source.startsWith(markOfFiles) && !source.startsWith(markOfDocuments);

/** The sources of a model by what they have, and how much that is. */
const listKnown = (model: Model) => {
  const sizes = new Map<string, number>();
  const sources = new Map<string, string[]>();
  const items: readonly TreeItem[] = [...listEntitiesAndViews(model), ...(model.definitions?.properties ?? [])];
  for (const item of items) {
    for (const [source, notes] of Object.entries(getSourceNotes(model, item.id))) {
      const name = findEntry(notes, placeOf('name'));
      const schema = findEntry(notes, placeOf('schema'));
      if (!name || !source) continue;
      sizes.set(source, (sizes.get(source) ?? 0) + 1);
      // A naming convention may have made other names of those in the file, when it was read last.
      const container = schema && indexById(model.buckets).get(item.bucketId ?? '');
      const names = [name, ...listNames(item).map((each) => digestStatement(note('name', each)))];
      const schemas = [
        schema,
        ...(container ? listNames(container) : []).map((each) => digestStatement(note('schema', each))),
      ];
      for (const place of new Set(schemas.flatMap((each) => names.map((own) => own + each))))
        if (!sources.get(place)?.push(source)) sources.set(place, [source]);
    }
  }
  return { sizes, sources };
};

const printPlace = (item: TreeItem, container: Statement | undefined): string =>
  [describeName(item), ...(container ? [container] : [])].map(digestStatement).join('');
