/*
 * Chooses a plugin package by the file's extension, lets its `reFromFile` read the file, and
 * brings the answer into the form of packages from a server. From there on, a file takes the same
 * way through `readPackages` as a database does. References to other files are collected
 * separately and added to the result.
 */
import type { Peer } from '../../common/messages/peer.ts';
import { listReConfigs } from '../../config/connections/reverseEngineering.ts';
import { readPackages } from '../../formats/pluginPackages/readPackages.ts';
import type { ReadRequest, ReadResult } from '../../formats/reading/reader.ts';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import { getNameWithoutExtension } from '../../formats/reading/sourceFile.ts';
import { getFirstRow, listRows } from '../../model/objects.ts';
import { createFileApi } from './readingApi.ts';

/** Reads a file in the target's own format by its plugin. */
export const readByPlugin = async (request: ReadRequest, application: Peer): Promise<ReadResult> => {
  const { target, file, options } = request;
  const configs = listReConfigs(target, 'file');
  // The case of letters doesn't matter: `Shop.YAML` fits the extension `yaml`. If none fits, the
  // first configuration is used, and without any, an empty one, which leads to the plugin's main
  // package.
  const config =
    configs.find(({ extensions }) =>
      extensions?.some((ending) => file.name.toLowerCase().endsWith(`.${ending}`.toLowerCase())),
    ) ??
    configs[0] ??
    {};
  const report = ({ message }: { readonly message: string }) => request.report(message);

  // The path comes last, so neither the configuration nor the person's settings can replace it.
  const data = { ...config, ...options.settings, filePath: file.path };
  const [schemas, info, relationships] = await createFileApi({
    target,
    rePluginPath: config.rePluginPath,
    application,
    report,
  })('reFromFile', data).catch((error: Error) => {
    throw createReadFailure(error.message);
  });
  // An entity is described like one from a server, or by a record with most of that in `doc`.
  const packages = listRows(schemas).map(({ doc, jsonSchema, containerName, containerAdditionalData, ...entity }) => ({
    dbName: containerName,
    bucketInfo: containerAdditionalData,
    defaultName: getNameWithoutExtension(file.name),
    ...entity,
    ...getFirstRow(doc),
    ...(jsonSchema !== undefined && { validation: { jsonSchema } }),
  }));
  const result = await readPackages({ packages, info, relationships, usesDocuments: false }, request, report);
  // `references` may be missing, a single value or a list: `a` in one row and `[b, c]` in the next
  // give three texts.
  return { ...result, references: listRows(schemas).flatMap(({ references = [] }) => [references].flat().map(String)) };
};
