import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { fetch } from 'undici';

/** How long an automatic configuration file is used before it is read again. */
const keptFor = 10 * 60_000;

/** Tells the proxies for an address, as the file's script names them. */
type Resolver = (address: string) => Promise<string>;

let current: { readonly url: string; readonly readAt: number; readonly resolver: Promise<Resolver> } | undefined;

/**
 * Asks the file's script. It is somebody else's code, so it runs in an interpreter that reaches nothing but names of
 * hosts, and that ends a script which never would.
 */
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

const memoryLimit = 256 * 1024 * 1024;
/** Of ten thousand instructions each: about a second, in which the application stands still. Few scripts need one. */
const mostSteps = 20_000;

const loadResolver = async (url: string): Promise<Resolver> => {
  const [{ createPacResolver }, { QuickJS }, wasm, script] = await Promise.all([
    import('pac-resolver'),
    import('quickjs-wasi'),
    readFile(fileURLToPath(import.meta.resolve('quickjs-wasi/quickjs.wasm'))),
    readScript(url),
  ]);
  let steps = 0;
  const interruptHandler = () => (steps += 1) > mostSteps;
  const interpreter = await QuickJS.create({ wasm, memoryLimit, interruptHandler });
  const resolve = createPacResolver(interpreter, script);

  return (address) => {
    steps = 0;
    return resolve(address);
  };
};

const readScript = async (url: string): Promise<string> => {
  if (url.startsWith('file:')) return readFile(fileURLToPath(url), 'utf8');
  const response = await fetch(url, { signal: AbortSignal.timeout(30_000) });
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
