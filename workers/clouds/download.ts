import { appendFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { text as readText } from 'node:stream/consumers';
import { toPlainError } from '../../common/messages/plainError.ts';
import { convertAvroSchema } from '../../formats/clouds/avroSchema.ts';
import { getEnding, listPluginEndings } from '../../formats/clouds/cloudFiles.ts';
import { loadAvroHeader, loadParquetFooter, type RemoteFile } from '../../formats/clouds/portions.ts';
import type { DownloadedFile, DownloadRequest, ServiceContext, WantedFile } from '../../formats/databases/service.ts';
import { createReadFailure, isReadFailure } from '../../formats/reading/readFailure.ts';
import { getNameWithoutExtension } from '../../formats/reading/sourceFile.ts';
import { ownValue } from '../../model/objects.ts';
import { mapAtOnce } from '../../common/mapAtOnce.ts';
import { getMessage } from '../databases/serviceFailures.ts';
import type { RegisteredSchema } from './store.ts';

/** As much of a file as its schema needs. */
interface Fetched {
  /** Its folders, and its name with an ending that tells its kind. */
  readonly steps: readonly string[];
  readonly content: Iterable<string | Uint8Array> | AsyncIterable<Uint8Array>;
  /** For a kind that only a plugin could read as it is. */
  readonly toJsonSchema?: () => Promise<object>;
  /** Files that it names, to lie beside it. */
  readonly companions?: RegisteredSchema['references'];
}

interface Source {
  /** A registry has none. */
  readonly container?: string;
  readonly fetch: (file: WantedFile) => Promise<Fetched>;
}

/** A file that is of no use is told as such, and the others come all the same. A server that fails ends it all. */
export const download = (
  { files, folder }: DownloadRequest,
  { target, report }: ServiceContext,
  { container, fetch }: Source,
): Promise<readonly DownloadedFile[]> => {
  const save = createSaver(folder);
  const pluginEndings = listPluginEndings(target);
  let done = 0;

  const fetchAndSave = async (file: WantedFile, tell: () => void) => {
    const { steps, content, toJsonSchema, companions } = await fetch(file);
    const name = steps.at(-1) ?? '';
    const ending = getEnding(name);
    const isJson = ['json', 'ndjson', 'jsonl'].includes(ending);
    const isForPlugin = pluginEndings.includes(ending);
    if (isForPlugin || isJson)
      return {
        path: await save({ steps, content, companions }, tell),
        format: isForPlugin ? 'plugin' : 'json',
      } as const;
    if (!toJsonSchema) throw createReadFailure(`${target.target.name} reads no schemas of the kind "${ending}".`);

    const schema = await toJsonSchema().catch((error: unknown) => Promise.reject(createReadFailure(getMessage(error))));
    const converted = {
      steps: steps.with(-1, `${getNameWithoutExtension(name)}.json`),
      content: [JSON.stringify(schema)],
    };
    return { path: await save(converted, tell), format: 'json' } as const;
  };

  return mapAtOnce(files, async (file): Promise<DownloadedFile> => {
    const tell = () => report({ message: `Fetching ${file.path}`, fraction: done / files.length });
    const origin = container ? `${container}/${file.path}` : file.path;
    try {
      tell();
      return { origin, ...(await fetchAndSave(file, tell)) };
    } catch (error) {
      if (isReadFailure(error)) return { origin, error: toPlainError(error) };
      throw new Error(`${origin}: ${getMessage(error)}`);
    } finally {
      done += 1;
    }
  });
};

/** In bytes. Each is one request, with its own time limit. */
const pieceLength = 4 * 1024 * 1024;

export const fetchFile = async ({ path, size = 0 }: WantedFile, read: RemoteFile['readRange']): Promise<Fetched> => {
  const readRange: RemoteFile['readRange'] = async (range) => {
    const bytes = await read(range);
    if (bytes.length === range.toByte - range.fromByte + 1) return bytes;
    throw new Error('The file has changed since it was listed, or the storage sends it in another form.');
  };
  async function* readAll() {
    for (let fromByte = 0; fromByte < size; fromByte += pieceLength)
      yield await readRange({ fromByte, toByte: Math.min(fromByte + pieceLength, size) - 1 });
  }

  const steps = path.split('/');
  const ending = getEnding(path);
  if (ending === 'avro') {
    const { bytes, schema } = await loadAvroHeader({ size, readRange });
    return { steps, content: [bytes], toJsonSchema: async () => convertAvroSchema(JSON.parse(schema)) };
  }
  if (ending === 'parquet') {
    const bytes = await loadParquetFooter({ size, readRange });
    const toJsonSchema = async () =>
      (await import('../../formats/clouds/parquetSchema.ts')).convertParquetSchema(bytes);
    return { steps, content: [bytes], toJsonSchema };
  }
  if (ending !== 'avsc') return { steps, content: readAll() };

  const text = await readText(readAll());
  return { steps, content: [text], toJsonSchema: async () => convertAvroSchema(JSON.parse(text)) };
};

const endingOfType: Readonly<Record<string, string>> = { AVRO: 'avsc', PROTOBUF: 'proto' };

/** Each in a folder of its own: two subjects may mean different schemas by one name. */
export const fetchSchema = ({ path, name, version }: WantedFile, schema: RegisteredSchema): Fetched => {
  const { type, references = [] } = schema;
  const own = `${name}${version ? `_v${version}` : ''}.${ownValue(endingOfType, type) ?? type.toLowerCase()}`;
  const steps = [`${path} ${version ?? 'latest'}`, own];
  if (type !== 'AVRO') return { steps, content: [schema.text], companions: references };

  const text = references.length > 0 ? `[${[...references, schema].map((each) => each.text).join()}]` : schema.text;
  return { steps, content: [text], toJsonSchema: async () => convertAvroSchema(JSON.parse(text)) };
};

/**
 * Files keep their places towards each other, so that one can name another. Their names are a stranger's: none leads
 * out of the folder, or onto another file.
 */
const createSaver = (folder: string) => {
  const taken = new Set<string>();
  const write = async (steps: readonly string[], content: Fetched['content'], onPiece: () => void) => {
    const path = join(folder, ...steps);
    // One by one: after a cancel the folder is gone, and must stay so.
    for (let depth = 1; depth < steps.length; depth++)
      await mkdir(join(folder, ...steps.slice(0, depth))).catch(() => {});
    await writeFile(path, '');
    for await (const piece of content) await appendFile(path, piece).then(onPiece);
    return path;
  };

  return async ({ steps: given, content, companions = [] }: Fetched, onPiece: () => void): Promise<string> => {
    const safe = given.map(toSafeName);
    const key = safe.join('/').normalize().toLowerCase();
    const steps = [taken.has(key) ? String(taken.size) : 'files', ...safe];
    taken.add(taken.has(key) ? `/${taken.size}` : key);
    for (const { name, text } of companions) {
      const below = name.split('/').filter((step) => step !== '.');
      await write([...steps.slice(0, -1), ...below.map(toSafeName)], [text], onPiece);
    }
    return write(steps, content, onPiece);
  };
};

const toSafeName = (name: string): string =>
  name
    .slice(-80)
    .toWellFormed()
    .replace(/[<>:"/\\|?*\p{Cc}]|[. ]$|^$/gu, '_')
    .replace(/^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i, '$1_');
