import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { hidePassword } from '../../common/log/hidePassword.ts';
import { mapValues } from '../../common/records.ts';
import type { ApplyRequest, ApplyResult, DatabaseService } from '../../formats/databases/service.ts';
import { isRecord, listRows, textOf } from '../../model/objects.ts';
import { createBrowserLogin } from './browserLogin.ts';
import { callPlugin } from './callPlugin.ts';
import { failWhenIdle } from './failWhenIdle.ts';
import { listTexts } from './listTexts.ts';
import { describeConnection, getPluginProxy, unlessUndefined } from './readingApi.ts';

/** Uses a plugin's `forward_engineering/api.js` as a database that only runs scripts. */
export const pluginScriptsService: DatabaseService = async (context) => {
  const { log, report } = context;
  const known = describeConnection(context);
  // The request's own values come last: a connection may come from elsewhere, and must not replace the script.
  const call = async (method: string, asked: object = {}, { options, ...ofModel }: ApplyRequest['forPlugin'] = {}) => {
    const proxy = await getPluginProxy(context);
    const data = { ...ofModel, ...known, ...asked, options: { ...(options as object), proxy } };
    return failWhenIdle(
      callPlugin(
        { pluginPath: known.pluginPath ?? '', method, data },
        {
          log: ({ kind, title = '', data, hiddenKeys }) =>
            log(kind === 'error' ? kind : 'info', title, hidePassword(data, hiddenKeys)),
          progress: ({ message, progress }) => report({ message, fraction: progress && progress / 100 }),
        },
      ),
    );
  };
  const getLogin = createBrowserLogin(context, (data) => call('getExternalBrowserUrl', data));

  return {
    test: async () => void (await call('testConnection', await getLogin())),
    listDatabases: async () => listTexts(await unlessUndefined(call('getDatabases', await getLogin()))),
    listEntities: async () => [],
    read: async () => ({ parts: {} }),
    apply: async ({ script, database, forPlugin }) => {
      const login = await getLogin();
      const asked = { ...login, ...(database && { database }), entitiesData: withSampleFiles(forPlugin), script };
      return readResult(await call('applyToInstance', asked, forPlugin).finally(removeSampleFiles));
    },
    close: async () => void (await unlessUndefined(call('disconnect'))),
  };
};

/** Passes the first sample of an entity directly, and the others in a file, one per line. */
const withSampleFiles = (forPlugin: ApplyRequest['forPlugin']) =>
  forPlugin?.entitiesData &&
  mapValues(forPlugin.entitiesData, ({ documents: [jsonData, ...others], ...entity }) => {
    if (others.length === 0) return { ...entity, jsonData };

    // This is the form of names in `main/files/temporaryFolder.ts`, which removes the folders of killed processes.
    const folder = mkdtempSync(join(tmpdir(), `quorvelan-samples-${process.pid}-`));
    folders.push(folder);
    writeFileSync(join(folder, 'samples.ndjson'), others.join('\n'));
    return { ...entity, jsonData, filePath: join(folder, 'samples.ndjson') };
  });

const folders: string[] = [];
const removeSampleFiles = () =>
  folders.splice(0).forEach((folder) => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
// A cancellation ends the process.
process.once('exit', removeSampleFiles);

/** A plugin may return a table with the results. */
const readResult = (answer: unknown): ApplyResult => {
  const { mainTitle, titles, messages, exportFileName } = isRecord(answer) ? answer : ({} as Record<string, unknown>);
  if (!isRecord(titles)) return {};

  const columns = mapValues(titles, String);
  const rows = listRows(messages).map((row) => mapValues(columns, (_title, key) => String(row[key] ?? '')));
  return { table: { title: textOf(mainTitle), columns, rows, exportFileName: textOf(exportFileName) } };
};
