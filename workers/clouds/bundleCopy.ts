import { posix } from 'node:path';
import { printMarkedJson } from '../../common/bson/longNumbers.ts';
import { withoutEscapes } from '../../common/withoutEscapes.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { bundleSchema } from '../../formats/documents/bundleSchema.ts';
import { isJsonSchema } from '../../formats/documents/isJsonSchema.ts';
import { parseJson } from '../../formats/documents/parseJson.ts';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import { createTextFile, type SourceFile } from '../../formats/reading/sourceFile.ts';
import { isRecord } from '../../model/objects.ts';

interface RemoteText {
  readonly path: string;
  readonly text: string;
}

interface Bundling extends RemoteText {
  readonly target: TargetConfigs;
  /** What a reference leads to on the server. It is given as a path there, or as a whole address. */
  readonly findNamed: (path: string) => Promise<RemoteText | undefined>;
  /** Otherwise the text has to look like one. */
  readonly isSchema?: boolean;
}

/** A JSON Schema with all that it names on its server: a copy may open no other file. Any other text stays as it is. */
export const bundleCopy = async ({ target, findNamed, isSchema, ...root }: Bundling): Promise<string> => {
  const parsed = root.text.includes('"$ref"') ? parseJson(root.text) : {};
  const content = 'value' in parsed ? parsed.value : undefined;
  if (!isRecord(content) || !(isSchema || isJsonSchema(content))) return root.text;

  const toFile = ({ path, text }: RemoteText): SourceFile => ({
    ...createTextFile(path, text),
    open: async (reference) => {
      const isWhole = URL.canParse(reference);
      const found = await findNamed(isWhole ? reference : posix.join(posix.dirname(path), withoutEscapes(reference)));
      if (!found) throw createReadFailure(`File ${reference} does not exist.`);
      return toFile(found);
    },
  });
  try {
    const { schema, origins } = await bundleSchema(target, toFile(root), content);
    return origins.size > 0 ? printMarkedJson(schema) : root.text;
  } catch (error) {
    // It nests too deeply, which the reader says of this file alone.
    if (error instanceof RangeError) return root.text;
    throw error;
  }
};
