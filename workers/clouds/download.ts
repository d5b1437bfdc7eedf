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

/** The part of a file that is needed for its schema. */
export interface Fetched extends Copy {
  /** For files that only a plugin could read in their own format. */
  readonly toJsonSchema?: () => Promise<object>;
  /** Replaces the content if the application reads it: with everything that it refers to. */
  readonly bundle?: (target: TargetConfigs) => Copy['content'];
}

interface Source {
  /** Nothing for a registry. */
  readonly container?: string;
  readonly fetch: (file: WantedFile) => Promise<Fetched>;
}

/**
 * Downloads files. If one can't be used, or the person may not read it, this is reported, and the others are still
 * downloaded. If the server fails, the download ends.
 */
export const download = (
  { files, folder }: DownloadRequest,
  { target, report }: ServiceContext,
  { container, fetch }: Source,
): Promise<readonly DownloadedFile[]> => {
  const save = createSaver(folder);
  const pluginEndings = listPluginEndings(target);
  let done = 0;

  const fetchAndSave = async (file: WantedFile, reportFile: () => void) => {
    const { toJsonSchema, bundle, ...copy } = await fetch(file);
    const { steps } = copy;
    const name = steps.at(-1) ?? '';
    const ending = getEnding(name);
    if (pluginEndings.includes(ending)) return { name, path: await save(copy, reportFile), format: 'plugin' } as const;
    if (['json', 'ndjson', 'jsonl'].includes(ending)) {
      const content = bundle?.(target) ?? copy.content;
      return { name, path: await save({ steps, content }, reportFile), format: 'json' } as const;
    }
    if (!toJsonSchema) throw createReadFailure(`${target.target.name} reads no schemas of the kind "${ending}".`);

    const schema = await toJsonSchema().catch((error: unknown) => {
      throw isReadFailure(error) ? error : createReadFailure('The file is damaged: no schema can be read from it.');
    });
    const converted = `${getNameWithoutExtension(name)}.json`;
    const path = await save({ steps: steps.with(-1, converted), content: [JSON.stringify(schema)] }, reportFile);
    return { name: converted, path, format: 'json' } as const;
  };

  return mapAtOnce(files, async (file): Promise<DownloadedFile> => {
    const reportFile = () => report({ message: `Fetching ${file.path}`, fraction: done / files.length });
    const origin = container ? `${container}/${file.path}` : file.path;
    try {
      reportFile();
      return { origin, ...(await fetchAndSave(file, reportFile)) };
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

/** The status of files that are forbidden, or were deleted since they were listed. */
const ofOneFile: readonly unknown[] = [403, 404];
