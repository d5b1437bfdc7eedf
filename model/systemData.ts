import type { Id, IdPath } from './ids.ts';
import { isBlank, isTextList, omit } from './objects.ts';

/** Marks of invalid properties, by keyword. */
export type PropertyErrors = Readonly<Record<string, boolean | string | undefined>>;

/** What the application itself notes on an item. None of it is a property that a person sees. */
export interface SystemData {
  /** Invalid properties of everything but fields, which have them under `error`. */
  readonly validationErrors?: PropertyErrors;
  /** The name that follows the other one: with "code", the technical name is derived from the business name. */
  readonly namingConvention?: string;
  readonly disableDelete?: boolean;
  readonly disableAppend?: boolean;
  readonly disableAdd?: boolean;
  readonly disableReference?: boolean;
  readonly resetInsteadOfDelete?: boolean;
  readonly displayNameFromField?: string;
  readonly source?: boolean;
  readonly createDefaultSubschemas?: boolean;
  readonly removedFromReferenceDiff?: boolean;
  readonly referenceDiffField?: boolean;
  readonly vodaravoRootReferenceId?: Id;
  readonly vodaravoOriginalReferenceId?: Id;
  readonly vodaravoFieldRelativePath?: IdPath;
  readonly isVodaravoObject?: boolean;
  readonly doNotKeepWhenRemoved?: boolean;
  readonly alwaysPreserveWhenAdded?: boolean;
  readonly isEditableReference?: boolean;
  readonly isRootReferenceInVodaravoEntity?: boolean;
  /** On a relationship whose ends are embedded in each other already. */
  readonly isDenormalized?: boolean;
  /** On a view whose query stayed behind where it came from: its fields don't tell which rows it is to show. */
  readonly hasLostQuery?: boolean;
  /** On a view whose query may say names from before a rename, since it couldn't be told what follows from that. */
  readonly hasUnclearNames?: boolean;
  /** On a view: names in its query of columns and tables that are gone. */
  readonly lostNames?: readonly string[];
  /** On an item that has got the name of a sibling: its former one, by which texts call it until the names differ. */
  readonly nameInTexts?: string;
  /** On a computed column: a column that its expression names, and that the table doesn't have. */
  readonly lostColumn?: string;
  /**
   * On a container or a model: functions that columns, checks or views of its source call, and that the model has no
   * place for.
   */
  readonly lostFunctions?: readonly string[];
  /** On a delta: names in its models that an update script could make up. */
  readonly takenNames?: readonly string[];
  /** On a definition: the schema that its script names for the type. It may have no container in the model. */
  readonly schemaOfType?: { readonly bucketId?: Id | undefined; readonly name: string };
  /** On a definition: the namespace that its XML Schema has the type in. */
  readonly namespaceOfType?: string;
  /** On an entity whose fields say themselves that they are the primary key, where that has them in another order. */
  readonly keyOrder?: readonly Id[];
  /** On a collection that was read from a server: where the validator there says otherwise than the model would. */
  readonly validatorOnServer?: unknown;
  /** On a field whose schema told no type: the one that the model has given it, since there every field has one. */
  readonly untoldType?: string;
  /** On a number whose source doesn't say how it is stored: the mode that the model has given it. */
  readonly untoldMode?: string;
  /** On a field that its schema lists among the required ones, and describes nowhere. */
  readonly isOnlyRequired?: boolean;
  /** On a field whose schema allows null, in a model that has no type for that. */
  readonly mayBeNull?: boolean;
  /** On a field of a primary key that may be empty as soon as it is in none. */
  readonly isOptionalWithoutKey?: boolean;
  /** On a column of a unique key: whether its source takes several rows without a value there. */
  readonly repeatsEmpty?: boolean;
  /** On a list or a document that the program of its source gives to each new document, empty at first. */
  readonly isAlwaysThere?: boolean;
  /** On a reference: what it says of fields that its definition lacks for now. */
  readonly restingDifferences?: readonly { readonly id: Id }[];
  /** On a field of a polyglot model that people have moved to another object: the one that it was. */
  readonly movedFrom?: Id;
  /** On a definition that people have made of a field of a polyglot model, which stays where it is: that field. */
  readonly definedFrom?: Id;
  /** On a definition from another file: the ids of fields that it lacks for now, by the names that lead to them. */
  readonly missingFields?: Readonly<Record<string, Id>>;
  /** On a definition from the file of a JSON Schema: the `$id` of that schema, by which validators find it. */
  readonly addressOfFile?: string;
  /**
   * On a model: what sources have said of its objects, by id and source, as digests. Merges with newer imports need it.
   * Earlier versions had one text for all sources.
   */
  readonly sourceDigests?: Readonly<Record<Id, Readonly<Record<string, string>> | string>>;
  /** On a model or a delta: the SQL dialect that most of it was read in, unless that is the target's own. */
  readonly dialect?: string;
  /** On a model: when a reading has changed it last. Of two versions of a source, a merge takes the earlier for the common one. */
  readonly lastReading?: string;
  /** On a model: what workbooks have said, by workbook. */
  readonly importedWorkbooks?: Readonly<Record<string, unknown>>;
  /** On an API model: by the models that it was made of, what these had then, and whether it has got that. */
  readonly apiSources?: Readonly<Record<Id, Readonly<Record<Id, boolean>>>>;
  /** On a model: relationships whose fields another file lacks for now. */
  readonly restingRelationships?: readonly { readonly id: Id }[];
  /** On a model: the ids that its objects had before a merge, by those that they have now. */
  readonly formerIds?: Readonly<Record<Id, string>>;
  readonly [key: string]: unknown;
}

/** Notes on what the source didn't say about a type. */
export const notesOfType = ['untoldType', 'untoldMode', 'mayBeNull', 'isOnlyRequired'];

/** Notes without which scripts and schemas of an item would say something else. */
export const notesForScripts = [
  ...notesOfType,
  'isAlwaysThere',
  'repeatsEmpty',
  'keyOrder',
  'validatorOnServer',
  'schemaOfType',
  'namespaceOfType',
  'addressOfFile',
  'hasLostQuery',
  'hasUnclearNames',
  'lostNames',
  'lostFunctions',
];

/** The names in a view's query of what is gone. Empty if a database takes it. */
export const getLostNames = ({ quorvelanMeta }: { readonly quorvelanMeta?: SystemData }): readonly string[] =>
  isTextList(quorvelanMeta?.lostNames) ? quorvelanMeta.lostNames : [];

/** The item with a note, or without it if the value is blank. An item without any notes has no record of them either. */
export const withNote = <Item extends { quorvelanMeta?: SystemData }>(
  item: Item,
  name: string,
  value: unknown,
): Item => {
  const { [name]: present, ...others } = item.quorvelanMeta ?? {};
  if (!isBlank(value)) return { ...item, quorvelanMeta: { ...item.quorvelanMeta, [name]: value } };
  if (present === undefined) return item;
  return isBlank(others) ? (omit<object>(item, ['quorvelanMeta']) as Item) : { ...item, quorvelanMeta: others };
};
