import type { TargetConfigs } from '../../config/target.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { ownValue } from '../../model/objects.ts';
import type { ReadWarning } from '../reading/reader.ts';
import type { PdFile, PdObject } from './parseFile.ts';
import { readRichText } from './readRichText.ts';

/** The state of reading one file. */
export interface PdReading {
  readonly target: TargetConfigs;
  readonly isPhysical: boolean;
  /** The file's model, and the packages directly below it. */
  readonly scopes: readonly PdObject[];
  /**
   * The id of an object in the tool, which becomes that of the item. So a later version of the file has the same ids.
   */
  readonly getId: (object: PdObject) => Id;
  readonly findObject: (id: Id) => PdObject | undefined;
  /** The object that a reference means. Nothing if it is in another file. */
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
      // A shortcut stands for an object of another package or file.
      return object?.type === 'Shortcut' ? byObjectId.get(object.texts.get('TargetID')) : object;
    },
    warnings: [],
  };
};

const uuid = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/;

/** The objects of a type that are defined in a list, and not only referred to. */
export const listOf = ({ lists }: PdObject, name: string, ...types: readonly string[]): readonly PdObject[] =>
  lists.get(name)?.filter(({ id, type }) => id && types.includes(type)) ?? [];

/** The same for the model and its packages. */
export const listAll = ({ scopes }: PdReading, name: string, ...types: readonly string[]): readonly PdObject[] =>
  scopes.flatMap((scope) => listOf(scope, name, ...types));

/** The objects that some lists refer to. */
export const listNamed = (
  { resolve }: PdReading,
  { lists }: PdObject,
  ...names: readonly string[]
): readonly PdObject[] =>
  names.flatMap((name) => lists.get(name) ?? []).flatMap((reference) => resolve(reference) ?? []);

/** Adds the name and type of an attribute. In conceptual models, these are in items that several entities may share. */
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

/** The descriptions of an object: a plain one, and one from the tool's editor. */
export const readNotes = ({ texts }: PdObject): { readonly description?: string; readonly comments?: string } => {
  const [description, comments] = ['Comment', 'Description'].map((name) => readRichText(texts.get(name) ?? ''));

  return { ...(description && { description }), ...(comments && { comments }) };
};

/** The properties that people have defined in the tool. */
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
