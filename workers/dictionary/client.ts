import { setTimeout as wait } from 'node:timers/promises';
import { tryParseJson } from '../../common/parseJson.ts';
import { shortenList } from '../../common/shortenList.ts';
import type { DictionaryConnection } from '../../config/connections/dataDictionary.ts';
import { getText } from '../../config/texts/getText.ts';
import type { ServiceContext } from '../../formats/databases/service.ts';
import { isBlank, isRecord, listRows, recordOrEmpty, textOf } from '../../model/objects.ts';
import { createRegistryRequests, getStatus, toBaseAddress } from '../clouds/registryRequests.ts';
import type { SendRequest, ServerRequest } from '../databases/serverRequests.ts';
import { getMessage } from '../databases/serviceFailures.ts';
import { buildUrl } from './buildUrl.ts';
import { fileName, importSettings, resources } from './resources.ts';
import { signIn } from './signIn.ts';

type Row = Readonly<Record<string, unknown>>;
type Parameters = Readonly<Record<string, string | number | boolean | undefined>>;

export type DictionaryClient = Awaited<ReturnType<typeof openClient>>;

/** The highest number of pages in a row without anything new. */
const mostIdlePages = 100;

/** The number of assets in one page of an export. Servers refuse more than their administrators allow. */
const exportedAtOnce = 5000;

interface Watching {
  readonly interval?: number;
  readonly onProgress?: (fraction: number) => void;
  /** Returns a more detailed reason than the job has. */
  readonly explain?: () => Promise<string>;
}

/** Logs in, and returns a client that sends one request after the other. */
export const openClient = async (context: ServiceContext, send: SendRequest) => {
  const { connection, log, settings } = context;
  const { path } = connection as DictionaryConnection;
  let login = await signIn(context, send);
  const request = createRegistryRequests({ path, send, getAuthorization: login.getAuthorization });
  const askAny = async (below: string, { headers, ...more }: ServerRequest = {}): Promise<unknown> => {
    const used = login;
    const attempt = () => request(below, { ...more, headers: { ...login.headers, ...headers } });
    const answer = await attempt()
      .catch(async (error: unknown) => {
        // The session may have expired while the person was thinking. Tokens are renewed in time.
        if (getStatus(error) !== 401 || used.getAuthorization) throw error;
        login = await signIn(context, send);
        return attempt();
      })
      .catch((error: unknown) => {
        if (getStatus(error) !== 403) throw error;
        const refusal = getText('DATA_DICTIONARY___REFUSED', { reason: getMessage(error) });
        throw Object.assign(new Error(refusal, { cause: error }), { status: 403 });
      });
    // The answer is the web page of a proxy or of a login.
    if (/^\s*</.test(answer.text)) throw new Error(getText('DATA_DICTIONARY___PAGE'));
    return answer.json;
  };
  const ask = async (below: string, more?: ServerRequest): Promise<Row> => recordOrEmpty(await askAny(below, more));
  const base = toBaseAddress(path ?? '');

  /** Loads all items of a list with several pages. */
  const loadItems = async (resource: string, parameters: Parameters = {}): Promise<readonly Row[]> => {
    const items = new Map<unknown, Row>();
    const url = `${base}/${resource}`;
    log('info', 'Fetching Collibra resource', `Fetching resources from: ${url}`);
    // Pages may be empty because this user may not see their items, and cursors may lead in a circle.
    let idlePages = 0;
    for (let place: Parameters | undefined = { cursor: '' }; place && idlePages < mostIdlePages;) {
      const page = await ask(buildUrl(resource, { ...parameters, ...place }));
      if (!Array.isArray(page['results'])) {
        log('error', 'Fetching Collibra resource error', { url, answer: page, parameters });
        throw new Error(`Requested resource cannot be loaded. URL: ${url}`);
      }
      const before = items.size;
      for (const row of listRows(page['results'])) items.set(row['id'], row);
      idlePages = items.size > before ? 0 : idlePages + 1;
      place = findNextPage(page);
      if (place) log('info', 'Fetching Collibra resource', `Fetching next chunk of resources from: ${url}`);
    }
    log('info', 'Fetching Collibra resource', `Fetched all resources from: ${url}`);
    return [...items.values()];
  };

  /** Changes types and assignments, which apply to all assets. */
  const alterModel = (resource: string, method: string, body: object): Promise<Row> =>
    ask(resource, { method, body: JSON.stringify(body) }).catch((error: unknown) => {
      if (getStatus(error) !== 403) throw error;
      const advice = getText('DATA_DICTIONARY___NEEDS_ADMINISTRATOR');
      throw new Error(`${getMessage(error)} ${advice}`, { cause: error });
    });

  /** Waits for a job, and fails if it takes too long. A job with progress may take longer, as long as it continues. */
  const finishJob = async (id: string, { interval = 2000, onProgress, explain }: Watching): Promise<Row> => {
    let progress: unknown;
    for (let waited = 0; ; waited += interval) {
      await wait(interval);
      const job = await ask(resources.job(id));
      const { state, progressPercentage, result, message } = job;
      // A failed or cancelled job may never reach 100 %.
      if (['COMPLETED', 'CANCELED', 'ERROR'].includes(String(state))) {
        log('info', onProgress ? 'Job result status' : 'Fetching assets job result status', { id, result, message });
        if (state === 'COMPLETED' && (result === 'SUCCESS' || result === 'NOT_SET')) return job;
        const reasons = await explain?.();
        throw new Error(reasons || textOf(message) || `The job ended as ${String(result)} (${String(state)}).`);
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

  /** The dictionary creates a file for an export, and deletes it afterwards. */
  const exportPage = async (asset: Row, displayStart: number): Promise<readonly Row[]> => {
    const view = { displayStart, displayLength: exportedAtOnce, Resources: { Asset: asset } };
    const started = await ask(resources.exportJobs, { method: 'POST', body: JSON.stringify({ ViewConfig: view }) });
    const job = await finishJob(String(started['id']), { interval: 500 });
    const fileId = findFileId(job);
    if (!fileId) {
      log('error', 'The job of an export names no file', job);
      throw new Error(getText('DATA_DICTIONARY___NO_EXPORT'));
    }
    try {
      const { view: tree } = await ask(resources.file(fileId));
      const rows = isRecord(tree) && isBlank(tree) ? [] : recordOrEmpty(tree)[String(asset['name'])];
      // If a file without a list counted as an empty domain, everything would be published a second time.
      if (!Array.isArray(rows)) throw new Error(getText('DATA_DICTIONARY___NO_EXPORT'));
      return listRows(rows);
    } finally {
      await ask(resources.file(fileId), { method: 'DELETE' }).catch((error: unknown) =>
        log('error', 'The exported file is still in the dictionary', error),
      );
    }
  };

  /** Loads all assets of a view. */
  const exportAssets = async (asset: Row): Promise<readonly Row[]> => {
    const rows = new Map<unknown, Row>();
    for (let start = 0; ; start += exportedAtOnce) {
      const page = await exportPage(asset, start);
      for (const row of page) rows.set(row['id'], row);
      if (page.length < exportedAtOnce) return [...rows.values()];
    }
  };

  /** The dictionary's first objection to the records. */
  const explainImport = async (jobId: string): Promise<string> => {
    const { results } = await ask(resources.importErrors(jobId)).catch((error: unknown) => {
      log('error', 'The errors of an import can’t be read', error);
      return {} as Row;
    });
    const reasons = listRows(results).flatMap(({ errorMessage, command }) => {
      const { identifier } = recordOrEmpty(command);
      return textOf(errorMessage) ? [[textOf(identifier), errorMessage].filter(Boolean).join(': ')] : [];
    });
    return shortenList([...new Set(reasons)], 5).join('\n');
  };

  const importRecords = async (records: readonly object[], onProgress: (fraction: number) => void): Promise<void> => {
    const boundary = `----records${crypto.randomUUID()}`;
    const fields = Object.entries(importSettings).map(
      ([name, value]) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${value}\r\n`,
    );
    const file = `--${boundary}\r\nContent-Disposition: form-data; name="file"; filename="${fileName}"\r\nContent-Type: application/json\r\n\r\n${JSON.stringify(records)}\r\n`;
    const started = await ask(resources.importJobs, {
      method: 'POST',
      headers: { 'content-type': `multipart/form-data; boundary=${boundary}` },
      body: `${fields.join('')}${file}--${boundary}--\r\n`,
    });
    const id = String(started['id']);
    await finishJob(id, { onProgress, explain: () => explainImport(id) });
  };

  return {
    loadItems,
    exportAssets,
    importRecords,
    /** Loads a list without pages. Nothing if there is none, or if the server refuses it to this user. */
    findRows: async (resource: string): Promise<readonly Row[] | undefined> => {
      const answer = await askAny(resource).catch((error: unknown) => {
        if (getStatus(error) !== 403 && getStatus(error) !== 404) throw error;
      });
      const rows = isRecord(answer) ? answer['results'] : answer;
      return Array.isArray(rows) ? listRows(rows) : undefined;
    },
    create: (resource: string, body: object) => alterModel(resource, 'POST', body),
    change: (resource: string, body: object) => alterModel(resource, 'PATCH', body),
    getAssetUrl: (id: string) => `${base}/asset/${encodeURIComponent(id)}`,
    remove: (resource: string) => ask(resource, { method: 'DELETE' }),
    close: () => login.close(),
  };
};

/** The parameters for the next page of a list. Not all servers and lists have cursors; the others count items. */
const findNextPage = ({ nextCursor, total, offset, results }: Row): Parameters | undefined => {
  const cursor = textOf(nextCursor);
  if (cursor) return { cursor };
  const next = Number(offset ?? 0) + listRows(results).length;
  return listRows(results).length > 0 && Number(total) > next ? { offset: next } : undefined;
};

/** Servers have different forms for the file of a job. */
const findFileId = ({ message }: Row): string | undefined => {
  const { fileId, id } = recordOrEmpty(isRecord(message) ? message : tryParseJson(String(message)));
  return textOf(fileId) ?? textOf(id);
};
