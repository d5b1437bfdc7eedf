import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { FindProxyForURL } from 'pac-resolver';
import { fetch } from 'undici';

/** How long an automatic configuration file is used before it is read again. */
const keptFor = 10 * 60_000;

let current: { readonly url: string; readonly readAt: number; readonly resolver: Promise<FindProxyForURL> } | undefined;

/** Asks the file's script. It is somebody else's code, so it runs in an interpreter that reaches nothing but names. */
export const findProxyByFile = async (url: string, address: string): Promise<string | undefined> => {
  if (current?.url !== url || Date.now() - current.readAt > keptFor) {
    current = { url, readAt: Date.now(), resolver: loadResolver(url) };
  }
  const asked = current;
  try {
    return parseAnswer(await (await asked.resolver)(address));
  } catch (cause) {
    if (current === asked) current = undefined;
    const reason = cause instanceof Error ? cause.message : String(cause);
    throw new Error(`The proxy configuration file ${url} can’t be used: ${reason}`, { cause });
  }
};

const loadResolver = async (url: string): Promise<FindProxyForURL> => {
  const [{ createPacResolver }, { QuickJS }, wasm, script] = await Promise.all([
    import('pac-resolver'),
    import('quickjs-wasi'),
    readFile(fileURLToPath(import.meta.resolve('quickjs-wasi/quickjs.wasm'))),
    readScript(url),
  ]);
  return createPacResolver(await QuickJS.create({ wasm }), script);
};

const readScript = async (url: string): Promise<string> => {
  if (url.startsWith('file:')) return readFile(fileURLToPath(url), 'utf8');
  const response = await fetch(url);
  if (!response.ok) throw new Error(`the server answered with status ${response.status}`);
  return response.text();
};

/** "PROXY cache.example:3128; DIRECT": the first that can be used counts. */
export const parseAnswer = (answer: string): string | undefined => {
  for (const choice of answer.split(';')) {
    const [kind = '', host] = choice.trim().split(/\s+/);
    if (kind.toUpperCase() === 'DIRECT') return undefined;
    const scheme = schemes[kind.toUpperCase()];
    if (scheme && host) return `${scheme}://${host}`;
  }
  return undefined;
};

const schemes: Readonly<Record<string, string>> = {
  PROXY: 'http',
  HTTP: 'http',
  HTTPS: 'https',
  SOCKS: 'socks5',
  SOCKS5: 'socks5',
};
