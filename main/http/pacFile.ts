import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { fetch } from 'undici';

/** How long an automatic configuration file is used before it is read again. */
const keptFor = 10 * 60_000;

/** Returns the proxies for an address, in the notation of the file's script. */
type Resolver = (address: string) => Promise<string>;

let current: { readonly url: string; readonly readAt: number; readonly resolver: Promise<Resolver> } | undefined;

/**
 * Finds a proxy with the file's script. As foreign code, it runs in an interpreter that can only resolve host names,
 * and that stops endless scripts.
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
/**
 * The largest number of steps with ten thousand instructions each. This takes about a second, in which the application
 * is blocked. Most scripts need less than one step.
 */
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

/** Parses answers like "PROXY cache.example:3128; DIRECT". The first usable entry counts. */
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
