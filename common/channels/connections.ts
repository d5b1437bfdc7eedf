/** The files in which a person hands a connection to another. Writing and reading fail with a sentence. */
export interface ConnectionChannels {
  /** A path that ends in ".bin" gets it enciphered: with this passphrase, or with the one that is set. */
  'connections:writeFile': (request: {
    readonly path: string;
    readonly connection: object;
    readonly passphrase?: string | undefined;
  }) => void;
  /** Whether one is set for all files. */
  'connections:hasPassphrase': () => boolean;
  /** Fails with "WRONG_PASSPHRASE" where another one is needed. */
  'connections:readFile': (request: { readonly path: string; readonly passphrase?: string | undefined }) => unknown;
  /** Of a key or a certificate that a connection names: it is there, but this user may not read it. */
  'connections:isForbidden': (request: { readonly path: string }) => boolean;
}

declare module '../messages/channels.ts' {
  interface Channels extends ConnectionChannels {}
}
