/*
 * Gives plugins a `require` that knows a fixed list of modules. `requireForPlugin` looks the name
 * up and runs its loader, so a library costs nothing until it is asked for. Optional native
 * libraries go through `loadOptional`, which says how to install them.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { ownValue } from '../../model/objects.ts';
import type { Tunnel, TunnelSettings } from '../databases/ssh/sshTunnel.ts';

const load = createRequire(import.meta.url);

/**
 * Modules that plugins can use without including them. Each is loaded on request; the native ones may not be installed.
 */
const modules: Readonly<Record<string, () => unknown>> = {
  '@quorvelan/ddl-fe-utils': () => load('../../formats/scripts/plugins/ddlFeUtils.ts').DdlFeUtils,
  '@quorvelan/ssh-service': () => createSshService(),
  async: () => load('async'),
  lodash: () => load('lodash'),
  couchbase: () => importCouchbase(),
  // Being async, these loaders hand out a promise, so a library that isn't installed rejects and
  // doesn't throw from `require`.
  kerberos: async () => loadOptional('kerberos'),
  krb5: async () => loadOptional('krb5'),
};

/** The tunnels belong to the plugin's own process. They end with it, or when the plugin closes the service. */
const createSshService = () => {
  const tunnels: Tunnel[] = [];
  return {
    openTunnel: async (settings: TunnelSettings) => {
      const tunnel = await (await import('../databases/ssh/sshTunnel.ts')).openTunnel(settings);
      tunnels.push(tunnel);
      return { tunnel, options: tunnel.options };
    },
    closeConsumer: (): void => {
      // `splice(0)` empties the list while handing over its tunnels, so a second call closes none
      // of them again. Nobody waits for the closing.
      for (const tunnel of tunnels.splice(0)) void tunnel.close();
    },
  };
};

const loadOptional = (name: string): unknown => {
  try {
    // Resolving comes first, so the hint about installing appears only if the library can't be
    // found. An error while loading it passes through unchanged.
    load.resolve(name);
  } catch {
    throw new Error(`The plugin needs the library "${name}". Run "npm install ${name}" in the application's folder.`);
  }
  return load(name);
};

/** The application's `require` for plugins. */
export const requireForPlugin = (name: string, callback?: (error: null, module: unknown) => void): unknown => {
  // `java-ssl` hands over the function `jksFallback` itself, and only through the callback; the
  // return value is undefined.
  const find = name === 'java-ssl' ? () => jksFallback : ownValue(modules, name);
  if (!find) throw new Error(`The module ${name} is not exposed by the application to the plugins!`);

  const module = find();
  if (typeof callback === 'function') callback(null, module);
  return name === 'java-ssl' ? undefined : module;
};

export const importCouchbase = async ({
  loadLibrary = (): unknown => loadOptional('couchbase'),
  platform = process.platform,
} = {}): Promise<unknown> => {
  try {
    return loadLibrary();
  } catch (error) {
    console.error(error);
    // Only an error that mentions OpenSSL is replaced by the advice; others are thrown as they
    // came. On a platform without a listed command, such as `linux`, the advice names none.
    if (!/openssl/i.test(String(error))) throw error;

    const command = ownValue({ win32: 'choco install openssl', darwin: 'brew install openssl' }, platform);
    const hint = command ? `\n\nYou can install OpenSSL using the "${command}" command.` : '';
    throw new Error(`Failed to load couchbase module. Please ensure OpenSSL3 is installed on your system.${hint}`);
  }
};

/** Reads a Java keystore without Java. */
const jksFallback = (keystorePath?: string, password?: string) => {
  if (!keystorePath) throw new Error('Keystore: keystore - must not be empty.');
  if (!password) throw new Error('Keystore: keystore password - must not be empty.');

  const { toPem } = load('jks-js') as typeof import('jks-js');
  const entries = toPem(readFileSync(keystorePath), password);
  const find = (alias: string) => {
    const entry = ownValue(entries, alias);
    if (!entry) throw new Error(`alias ${alias} not found in keystore`);
    return entry;
  };

  return {
    // An entry that has both `ca` and `cert` yields `ca`.
    getCert: (alias: string) => find(alias).ca ?? find(alias).cert,
    getPrivateKey: (alias: string) => find(alias).key,
  };
};
