import { setTimeout as wait } from 'node:timers/promises';
import { tryParseJson } from '../../common/parseJson.ts';
import type { DictionaryConnection } from '../../config/connections/dataDictionary.ts';
import { getText } from '../../config/texts/getText.ts';
import type { ServiceContext } from '../../formats/databases/service.ts';
import { listRows, recordOrEmpty, textOf } from '../../model/objects.ts';
import { createRegistryRequests, getStatus, toBaseAddress } from '../clouds/registryRequests.ts';
import type { SendRequest, ServerRequest } from '../databases/serverRequests.ts';
import { getMessage } from '../databases/serviceFailures.ts';
import { buildUrl } from './buildUrl.ts';
import { exportQueries, importSettings, resources } from './resources.ts';
import { signIn } from './signIn.ts';

type Row = Readonly<Record<string, unknown>>;

export type DictionaryClient = Awaited<ReturnType<typeof openClient>>;

/** In a row, without anything new. */
const mostIdlePages = 100;

/** Logs in. What it offers is asked one after the other. */
export const openClient = async (context: ServiceContext, send: SendRequest) => {
  const { connection, log, settings } = context;
  const { path } = connection as DictionaryConnection;
  let login = await signIn(context, send);
  const request = createRegistryRequests({ path, send, getAuthorization: login.getAuthorization });
  const ask = async (below: string, { headers, ...more }: ServerRequest = {}): Promise<Row> => {
    const used = login;
    const attempt = () => request(below, { ...more, headers: { ...login.headers, ...headers } });
    const answer = await attempt()
      .catch(async (error: unknown) => {
        // The person may have thought for longer than a session lasts. Tokens are renewed in time.
        if (getStatus(error) !== 401 || used.getAuthorization) throw error;
        login = await signIn(context, send);
        return attempt();
      })
      .catch((error: unknown) => {
        if (getStatus(error) !== 403) throw error;
        throw new Error(getText(undefined, 'DATA_DICTIONARY___REFUSED', { reason: getMessage(error) }), {
          cause: error,
        });
      });
    return recordOrEmpty(answer.json);
  };
  const base = toBaseAddress(path ?? '');

  /** All items of a list that comes in pages. */
  const loadItems = async (resource: string, parameters: Row = {}): Promise<readonly Row[]> => {
    const items = new Map<unknown, Row>();
    const url = `${base}/${resource}`;
    log('info', 'Fetching Collibra resource', `Fetching resources from: ${url}`);
    // Pages may be empty where this user sees nothing of them, and cursors may lead round in circles.
    let idlePages = 0;
    for (let cursor: string | undefined = ''; cursor !== undefined && idlePages < mostIdlePages;) {
      const page = await ask(buildUrl(resource, { ...parameters, cursor }));
      if (!Array.isArray(page['results'])) {
        log('error', 'Fetching Collibra resource error', { url, answer: page, parameters });
        throw new Error(`Requested resource cannot be loaded. URL: ${url}`);
      }
      const before = items.size;
      for (const row of listRows(page['results'])) items.set(row['id'], row);
      idlePages = items.size > before ? 0 : idlePages + 1;
      cursor = textOf(page['nextCursor']) || undefined;
      if (cursor) log('info', 'Fetching Collibra resource', `Fetching next chunk of resources from: ${url}`);
    }
    log('info', 'Fetching Collibra resource', `Fetched all resources from: ${url}`);
    return [...items.values()];
  };

  /** Ends with the job, or with a failure when that takes too long. One that is watched may take longer, as long as it goes on. */
  const finishJob = async (
    id: string,
    { interval = 2000, onProgress }: { readonly interval?: number; readonly onProgress?: (fraction: number) => void },
  ): Promise<Row> => {
    let progress: unknown;
    for (let waited = 0; ; waited += interval) {
      await wait(interval);
      const job = await ask(resources.job(id));
      const { state, progressPercentage, result, message } = job;
      if (['COMPLETED', 'CANCELED', 'ERROR'].includes(String(state)) && progressPercentage === 100) {
        log('info', onProgress ? 'Job result status' : 'Fetching assets job result status', { id, result, message });
        if (result !== 'SUCCESS' && result !== 'NOT_SET')
          throw new Error(textOf(message) || `The job ended as ${result}.`);
        return job;
      }
      if (onProgress && progressPercentage !== progress) waited = 0;
      progress = progressPercentage;
      if (waited >= settings.queryRequestTimeout)
        throw new Error(
          'The maximum timeout exceeded. Please increase the query request timeout in the app settings and try again.',
        );
      onProgress?.(Number(progressPercentage ?? 0) / 100);
    }
  };

  /** The rows of one domain. The dictionary makes a file of them, which is gone afterwards. */
  const exportRows = async (kind: keyof typeof exportQueries, domain: string): Promise<readonly Row[]> => {
    const started = await ask(resources.exportJobs, {
      method: 'POST',
      body: JSON.stringify({ query: exportQueries[kind](domain) }),
    });
    const { message } = await finishJob(String(started['id']), { interval: 500 });
    const fileId = textOf(recordOrEmpty(tryParseJson(String(message)))['fileId']);
    if (!fileId) throw new Error(getText(undefined, 'DATA_DICTIONARY___NO_EXPORT'));
    try {
      const { aaData: rows } = await ask(resources.file(fileId));
      // Taken for an empty domain, it would be filled a second time.
      if (!Array.isArray(rows)) throw new Error(getText(undefined, 'DATA_DICTIONARY___NO_EXPORT'));
      return listRows(rows).filter(({ id }) => typeof id === 'string' || kind === 'relations');
    } finally {
      await ask(resources.file(fileId), { method: 'DELETE' }).catch((error: unknown) =>
        log('error', 'The exported file is still in the dictionary', error),
      );
    }
  };

  const importRecords = async (records: readonly object[], onProgress: (fraction: number) => void): Promise<void> => {
    const boundary = `----records${crypto.randomUUID()}`;
    const fields = Object.entries(importSettings).map(
      ([name, value]) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${value}\r\n`,
    );
    const file = `--${boundary}\r\nContent-Disposition: form-data; name="file"; filename="model.json"\r\nContent-Type: application/json\r\n\r\n${JSON.stringify(records)}\r\n`;
    const started = await ask(resources.importJobs, {
      method: 'POST',
      headers: { 'content-type': `multipart/form-data; boundary=${boundary}` },
      body: `${fields.join('')}${file}--${boundary}--\r\n`,
    });
    await finishJob(String(started['id']), { onProgress });
  };

  return {
    loadItems,
    exportRows,
    importRecords,
    create: (resource: string, body: object) => ask(resource, { method: 'POST', body: JSON.stringify(body) }),
    getAssetUrl: (id: string) => `${base}/asset/${encodeURIComponent(id)}`,
    remove: (resource: string) => ask(resource, { method: 'DELETE' }),
    close: () => login.close(request),
  };
};
