/** What lasts beyond a run like a setting, but is handed to nobody who doesn't ask for it: saved connections, logins. */
export interface SecretChannels {
  'secrets:get': (request: { readonly key: string }) => unknown;
  /** Without a value, the secret is removed. */
  'secrets:set': (request: { readonly key: string; readonly value?: unknown }) => void;
}

declare module '../messages/channels.ts' {
  interface Channels extends SecretChannels {}
}
