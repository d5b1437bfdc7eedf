import type { TargetConfigs } from '../../config/target.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { ownValue } from '../../model/objects.ts';
import type { ReadWarning } from '../reading/reader.ts';
import type { PdFile, PdObject } from './parseFile.ts';
import { readRichText } from './readRichText.ts';

/** One file on its way into a model. */
export interface PdReading {
  readonly target: TargetConfigs;
  readonly isPhysical: boolean;
  /** The file's model, and the packages directly below it. */
  readonly scopes: readonly PdObject[];
  /** Items have the ids that the tool gives its objects, so a later state of the file meets them again. */
  readonly getId: (object: PdObject) => Id;
  readonly findObject: (id: Id) => PdObject | undefined;
  /** The object that a reference names. One in another file can't be found. */
  readonly resolve: (reference: PdObject) => PdObject | undefined;
  readonly warnings: ReadWarning[];
}

export const startReading = (
  { model, objects }: PdFile,
  given: Pick<PdReading, 'target' | 'isPhysical'>,
): PdReading => {
  const ids = new Map<string, Id>();
  const byId = new Map<Id, PdObject>();
  const byObjectId = new Map([...objects.values()].map((object) => [object.texts.get('ObjectID'), object]));

  return {
    ...given,
    scopes: [model, ...listOf(model, 'Packages', 'Package')],
    getId: (object) => {
      const known = ids.get(object.id);
      if (known) return known;

      const own = object.texts.get('ObjectID')?.toLowerCase() ?? '';
      const id = uuid.test(own) && !byId.has(own) ? own : getNewGuid();
      ids.set(object.id, id);
      byId.set(id, object);
      return id;
    },
    findObject: (id) => byId.get(id),
    resolve: ({ id, ref }) => {
      const object = objects.get(id || ref);
      // It stands for an object of another package, or of another file.
      return object?.type === 'Shortcut' ? byObjectId.get(object.texts.get('TargetID')) : object;
    },
    warnings: [],
  };
};

const uuid = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/;

/** The objects of a type that are written in a list, and not only named there. */
export const listOf = ({ lists }: PdObject, name: string, ...types: readonly string[]): readonly PdObject[] =>
  lists.get(name)?.filter(({ id, type }) => id && types.includes(type)) ?? [];

/** The same in the model and in its packages. */
export const listAll = ({ scopes }: PdReading, name: string, ...types: readonly string[]): readonly PdObject[] =>
  scopes.flatMap((scope) => listOf(scope, name, ...types));

/** What some lists name. */
export const listNamed = (
  { resolve }: PdReading,
  { lists }: PdObject,
  ...names: readonly string[]
): readonly PdObject[] =>
  names.flatMap((name) => lists.get(name) ?? []).flatMap((reference) => resolve(reference) ?? []);

/** Attributes of conceptual models have their names and types in items that several entities may share. */
export const withDataItem = (reading: PdReading, attribute: PdObject): PdObject => {
  const [item] = listNamed(reading, attribute, 'DataItem');
  if (!item) return attribute;

  const own = [...attribute.texts].filter(([, text]) => text);
  return { ...attribute, texts: new Map([...item.texts, ...own]), lists: new Map([...item.lists, ...attribute.lists]) };
};

export const isFlagged = ({ texts }: PdObject, name: string): boolean => texts.get(name) === '1';

export const nameOf = ({ texts, type }: PdObject): string =>
  texts.get('Name') || texts.get('Code') || (ownValue(newNames, type) ?? '');

export const codeOf = (object: PdObject): string => object.texts.get('Code') || nameOf(object);

/** An attribute whose data item is in another file has no name in this one. */
const newNames: Readonly<Record<string, string>> = {
  Area: 'New container',
  User: 'New container',
  Entity: 'New entity',
  Table: 'New entity',
  View: 'New view',
  EntityAttribute: 'New attribute',
  Column: 'New attribute',
};

/** What one writes about an object: plainly, and in the tool's editor. */
export const readNotes = ({ texts }: PdObject): { readonly description?: string; readonly comments?: string } => {
  const [description, comments] = ['Comment', 'Description'].map((name) => readRichText(texts.get(name) ?? ''));

  return { ...(description && { description }), ...(comments && { comments }) };
};

/** The properties that people have added to the tool's own. */
export const readOwnProperties = ({ texts, extended }: PdObject): Readonly<Record<string, string>> => {
  // {extension},name,length={property},name,length=value{property},name,length=value
  const [, ...written] = (texts.get('ExtendedAttributesText') ?? '').split(
    /\{[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\},/i,
  );
  const older = written.flatMap((piece) => {
    const [, name = '', value = ''] = /^([^,=]+),\d+=([^]*)$/.exec(piece) ?? [];
    return { name, value };
  });

  return Object.fromEntries(
    [...older, ...extended]
      .map(({ name, value }) => [name, readRichText(value)] as const)
      .filter(([name, value]) => name && value),
  );
};
