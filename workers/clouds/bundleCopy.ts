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
  /** Finds the file on the server that a reference leads to, given by a path there or by a whole address. */
  readonly findNamed: (path: string) => Promise<RemoteText | undefined>;
  /** When left out, this is concluded from the text. */
  readonly isSchema?: boolean;
}

/**
 * Adds everything to a JSON Schema that it refers to on its server, since a copy can't open other files. Any other text
 * stays as it is.
 */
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
    // The schema is nested too deeply, which its reader reports.
    if (error instanceof RangeError) return root.text;
    throw error;
  }
};
