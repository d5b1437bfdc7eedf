import { mapAtOnce } from '../../common/mapAtOnce.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getEnding, listPluginEndings } from '../../formats/clouds/cloudFiles.ts';
import type { DownloadedFile, DownloadRequest, ServiceContext, WantedFile } from '../../formats/databases/service.ts';
import { createReadFailure, isReadFailure } from '../../formats/reading/readFailure.ts';
import { getNameWithoutExtension } from '../../formats/reading/sourceFile.ts';
import { getMessage } from '../databases/serviceFailures.ts';
import { type Copy, createSaver } from './copies.ts';
import { getStatus } from './registryRequests.ts';

/** As much of a file as its schema needs. */
export interface Fetched extends Copy {
  /** For a kind that only a plugin could read as it is. */
  readonly toJsonSchema?: () => Promise<object>;
  /** In place of the content, where the application reads it: with what it refers to. */
  readonly bundle?: (target: TargetConfigs) => Copy['content'];
}

interface Source {
  /** A registry has none. */
  readonly container?: string;
  readonly fetch: (file: WantedFile) => Promise<Fetched>;
}

/**
 * A file that is of no use, or that the person may not read, is told as such, and the others come all the same. A server
 * that fails ends it all.
 */
export const download = (
  { files, folder }: DownloadRequest,
  { target, report }: ServiceContext,
  { container, fetch }: Source,
): Promise<readonly DownloadedFile[]> => {
  const save = createSaver(folder);
  const pluginEndings = listPluginEndings(target);
  let done = 0;

  const fetchAndSave = async (file: WantedFile, tell: () => void) => {
    const { toJsonSchema, bundle, ...copy } = await fetch(file);
    const { steps } = copy;
    const name = steps.at(-1) ?? '';
    const ending = getEnding(name);
    if (pluginEndings.includes(ending)) return { name, path: await save(copy, tell), format: 'plugin' } as const;
    if (['json', 'ndjson', 'jsonl'].includes(ending)) {
      const content = bundle?.(target) ?? copy.content;
      return { name, path: await save({ steps, content }, tell), format: 'json' } as const;
    }
    if (!toJsonSchema) throw createReadFailure(`${target.target.name} reads no schemas of the kind "${ending}".`);

    const schema = await toJsonSchema().catch((error: unknown) => Promise.reject(createReadFailure(getMessage(error))));
    const converted = `${getNameWithoutExtension(name)}.json`;
    const path = await save({ steps: steps.with(-1, converted), content: [JSON.stringify(schema)] }, tell);
    return { name: converted, path, format: 'json' } as const;
  };

  return mapAtOnce(files, async (file): Promise<DownloadedFile> => {
    const tell = () => report({ message: `Fetching ${file.path}`, fraction: done / files.length });
    const origin = container ? `${container}/${file.path}` : file.path;
    try {
      tell();
      return { origin, ...(await fetchAndSave(file, tell)) };
    } catch (error) {
      if (isReadFailure(error)) return { origin, error: toPlainError(error) };
      if (ofOneFile.includes(getStatus(error)))
        return { origin, error: toPlainError(createReadFailure(getMessage(error))) };
      throw new Error(`${origin}: ${getMessage(error)}`);
    } finally {
      done += 1;
    }
  });
};

/** Forbidden, or gone since it was listed. */
const ofOneFile: readonly unknown[] = [403, 404];
