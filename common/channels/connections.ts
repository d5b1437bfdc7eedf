/** The files in which a person hands a connection to another. Both channels fail with a sentence. */
export interface ConnectionChannels {
  /** A path that ends in ".bin" gets it enciphered. */
  'connections:writeFile': (request: { readonly path: string; readonly connection: object }) => void;
  'connections:readFile': (request: { readonly path: string }) => unknown;
}

declare module '../messages/channels.ts' {
  interface Channels extends ConnectionChannels {}
}
