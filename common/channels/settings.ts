/** What lasts beyond a run and belongs to no model. */
export interface SettingsChannels {
  'settings:set': (request: { readonly key: string; readonly value: unknown }) => void;
  /** To windows: another window or another instance changed a setting. */
  'settings:changed': (request: { readonly key: string; readonly value: unknown }) => void;
}

declare module '../messages/channels.ts' {
  interface Channels extends SettingsChannels {}
}
