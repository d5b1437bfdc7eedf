import { toPlainError } from '../../common/messages/plainError.ts';
import { getFirstRow, isRecord, listRows, textOf } from '../../model/objects.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { describePackageFault } from './answerFaults.ts';
import type { ViewPackage } from '../sql/views/reverseView.ts';

export type Values = Readonly<Record<string, unknown>>;

/** A plugin's description of one entity. Statement, schema and documents each add to those before them. */
export interface EntityPackage {
  readonly container: string;
  readonly containerValues: Values;
  /** Nothing in a package that only contains its container, or views. */
  readonly name: string | undefined;
  readonly values: Values;
  readonly ddl: ViewPackage['ddl'];
  readonly schema: JsonSchema | undefined;
  readonly documents: readonly unknown[];
  /** A document with its keys in the order of the fields. */
  readonly template: Values;
  readonly views: readonly ViewPackage[];
  /** Schemas of definitions of the model, by name. */
  readonly definitions: Values;
}

interface PackageFaults {
  /** Called for a schema that isn't valid JSON. The rest of its entity, and all others, are still read. */
  readonly refuse: (refused: { readonly name: string; readonly reason: string }) => void;
  /** Called for a package whose parts have other forms than they should. It is left out. */
  readonly leaveOut: (left: { readonly name: string; readonly message: string }) => void;
}

/** Reads the packages of a plugin: one package, a list, or a list for each container. Any part may be missing. */
export const listPackages = (given: unknown, { refuse, leaveOut }: PackageFaults): readonly EntityPackage[] =>
  listRows([given].flat(2)).flatMap((row) => {
    const parse = (text: unknown): unknown => {
      try {
        return typeof text === 'string' ? text && JSON.parse(text) : text;
      } catch (error) {
        refuse({ name: textOf(row['collectionName']) ?? '', reason: toPlainError(error).message });
        return undefined;
      }
    };
    const parsed = parse(getFirstRow(row['validation'])['jsonSchema']);
    const schema: JsonSchema | undefined = isRecord(parsed) ? parsed : undefined;
    const indexes = (key: string) => (Array.isArray(row[key]) ? { indexes: row[key] } : {});
    const name = [row['collectionName'], schema?.['collectionName'], schema?.['title'], row['defaultName']]
      .map(textOf)
      .find(Boolean);
    const fault = describePackageFault(row, { schema: parsed, isNamed: name !== undefined });
    if (fault) {
      leaveOut({ name: name ?? '', message: fault });
      return [];
    }

    return {
      container: textOf(row['dbName']) ?? '',
      containerValues: {
        ...indexes('bucketIndexes'),
        ...getFirstRow(row['bucketInfo']),
        ...getFirstRow(row['containerLevelKeys']),
      },
      name: row['emptyBucket'] ? undefined : name,
      values: { ...indexes('indexes'), ...getFirstRow(row['entityLevel']) },
      ddl: readDdl(row['ddl']),
      schema,
      documents: listRows(row['documents']),
      template: getFirstRow(row['documentTemplate'] ?? row['standardDoc']),
      views: listRows(row['views']).map((view) => ({ ...view, ddl: readDdl(view['ddl']) })),
      definitions: getFirstRow(getFirstRow(parse(row['modelDefinitions']))['definitions']),
    };
  });

const readDdl = (given: unknown): ViewPackage['ddl'] => {
  const { type, script, ...more } = getFirstRow(given);
  return typeof script === 'string' && script ? { ...more, type: String(type), script } : undefined;
};

/** Drivers return the content of a JSON column as text or bytes. */
export const parseDocumentJson = (document: unknown): unknown =>
  Object.fromEntries(Object.entries(getFirstRow(document)).map(([key, value]) => [key, parseNested(value)]));

const parseNested = (value: unknown): unknown => {
  const { type, data } = getFirstRow(value);
  const bytes = type === 'Buffer' && Array.isArray(data) ? Uint8Array.from(data) : value;
  const text = bytes instanceof Uint8Array ? new TextDecoder().decode(bytes) : value;
  try {
    return typeof text === 'string' && /^\s*[[{]/.test(text) ? JSON.parse(text) : value;
  } catch {
    return value;
  }
};
