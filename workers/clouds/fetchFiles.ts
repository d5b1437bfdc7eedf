import { posix } from 'node:path';
import { pipeline, Readable } from 'node:stream';
import { createGunzip } from 'node:zlib';
import { getFileName } from '../../common/fileName.ts';
import { memoizeFew } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import { convertAvroSchema } from '../../formats/avro/avroSchema.ts';
import { getEnding } from '../../formats/clouds/cloudFiles.ts';
import { loadAvroHeader, loadParquetFooter, type RemoteFile } from '../../formats/clouds/portions.ts';
import type { WantedFile } from '../../formats/databases/service.ts';
import { createDecoder } from '../../formats/importing/decodeText.ts';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import { ownValue } from '../../model/objects.ts';
import { getMessage } from '../databases/serviceFailures.ts';
import { createSizeLimit } from '../limitSize.ts';
import { bundleCopy } from './bundleCopy.ts';
import type { Fetched } from './download.ts';
import type { RegisteredSchema, Storage } from './store.ts';

/** In bytes. Each piece is one request, with its own time limit. */
const pieceLength = 4 * 1024 * 1024;

/** In bytes. Larger files contain documents, and are written directly to the disk. */
const largestSchema = 4 * pieceLength;

/** In bytes. An unpacked file may only be larger if it isn't hundreds of times as large as the packed one. */
const largestUnpacked = 512 * 1024 * 1024;

export const fetchFile = async (file: WantedFile, storage: Storage, largest = largestUnpacked): Promise<Fetched> => {
  const { path } = file;
  const remote = openRemote(file, storage);
  const steps = path.split('/');
  const ending = getEnding(path);
  if (ending === 'avro') {
    const { bytes, schema } = await loadAvroHeader(remote);
    return { steps, content: [bytes], toJsonSchema: async () => convertAvroSchema(JSON.parse(schema)) };
  }
  if (ending === 'parquet') {
    const bytes = await loadParquetFooter(remote);
    const toJsonSchema = async () =>
      (await import('../../formats/clouds/parquetSchema.ts')).convertParquetSchema(bytes);
    return { steps, content: [bytes], toJsonSchema };
  }
  const content = readWhole(remote, largest);
  if (ending === 'avsc') {
    const text = await readSchemaText(content);
    return { steps, content: [text], toJsonSchema: async () => convertAvroSchema(JSON.parse(text)) };
  }
  if (ending !== 'json') return { steps, content };

  async function* bundle(target: TargetConfigs) {
    const { start, text } = await readStart(content);
    if (text !== undefined) yield await bundleCopy({ target, path, text, findNamed: createFinder(storage) });
    else {
      yield* start;
      yield* content;
    }
  }
  return { steps, content, bundle };
};

const openRemote = ({ path, size = 0 }: WantedFile, storage: Storage): RemoteFile => ({
  size,
  readRange: async (range) => {
    const bytes = await storage.readRange(path, range);
    if (bytes.length === range.toByte - range.fromByte + 1) return bytes;
    throw new Error('The file has changed since it was listed, or the storage sends it in another form.');
  },
});

/** A file with the content encoding "gzip" keeps its name, and is downloaded in its packed form. */
async function* readWhole({ size, readRange }: RemoteFile, largest = largestUnpacked): AsyncGenerator<Uint8Array> {
  if (size === 0) return;
  const readPiece = (fromByte: number) => readRange({ fromByte, toByte: Math.min(fromByte + pieceLength, size) - 1 });
  const first = await readPiece(0);
  async function* readPieces() {
    yield first;
    for (let fromByte = pieceLength; fromByte < size; fromByte += pieceLength) yield await readPiece(fromByte);
  }
  if (first[0] !== 0x1f || first[1] !== 0x8b) return yield* readPieces();

  const limit = createSizeLimit(Math.max(largest, size * 100), () =>
    createReadFailure(getText('IMPORT___FILE_UNPACKS_TO_TOO_MUCH')),
  );
  try {
    yield* pipeline(Readable.from(readPieces()), createGunzip({ chunkSize: pieceLength }), limit, () => {});
  } catch (error) {
    const isDamaged = String((error as NodeJS.ErrnoException).code).startsWith('Z_');
    throw isDamaged ? createReadFailure(`The file is compressed, and damaged: ${getMessage(error)}`) : error;
  }
}

/** The text, if it isn't longer than a schema. Otherwise the rest can still be read. */
const readStart = async (content: AsyncGenerator<Uint8Array>) => {
  const start: Uint8Array[] = [];
  for (let length = 0; length <= largestSchema;) {
    const { done, value } = await content.next();
    if (done) return { start, text: createDecoder()(Buffer.concat(start), true) };
    start.push(value);
    length += value.length;
  }
  return { start };
};

const readSchemaText = async (content: AsyncGenerator<Uint8Array>): Promise<string> => {
  const { text } = await readStart(content);
  if (text === undefined) throw createReadFailure(getText('IMPORT___FILE_IS_TOO_LARGE'));
  return text;
};

/** Finds files in the same container. One that the person may not read counts as missing, which the reader reports. */
const createFinder = (storage: Storage) => {
  const fetchText = async (path: string) => {
    const { entries } = await storage.list({ folder: path });
    const file = entries.find((entry) => entry.kind === 'file' && entry.path === path);
    return file && { path, text: await readSchemaText(readWhole(openRemote(file, storage))) };
  };
  return memoizeFew(async (path: string) =>
    URL.canParse(path) || path.startsWith('../') ? undefined : fetchText(path).catch(() => undefined),
  );
};

const endingOfType: Readonly<Record<string, string>> = { AVRO: 'avsc', PROTOBUF: 'proto' };

/** Saves each schema in its own folder, since two subjects may use the same name for different schemas. */
export const fetchSchema = ({ path, name, version }: WantedFile, schema: RegisteredSchema): Fetched => {
  const { type, references = [] } = schema;
  const own = `${name}${version ? `_v${version}` : ''}.${ownValue(endingOfType, type) ?? type.toLowerCase()}`;
  const steps = [`${path} ${version ?? 'latest'}`, own];
  if (type !== 'AVRO') {
    // The author of a reference may choose any name: that of a file, or a whole address.
    const findNamed = async (named: string) => {
      const found =
        references.find((each) => posix.normalize(each.name) === posix.normalize(named)) ??
        references.find((each) => getFileName(each.name) === getFileName(named));
      return found && { path: found.name, text: found.text };
    };
    const bundle = async function* (target: TargetConfigs) {
      yield await bundleCopy({ target, path: '', text: schema.text, findNamed, isSchema: true });
    };
    return { steps, content: [schema.text], companions: references, bundle };
  }

  const text = references.length > 0 ? `[${[...references, schema].map((each) => each.text).join()}]` : schema.text;
  return { steps, content: [text], toJsonSchema: async () => convertAvroSchema(JSON.parse(text)) };
};
