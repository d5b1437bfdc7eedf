/** The file of the open model, as others may change it: a pull, a checkout, another program. */
export interface ModelFileChannels {
  /** From now on, the window hears of changes to this file, in place of the one before. */
  'modelFile:subscribeToModelChange': (request: { readonly filePath: string }) => void;
  'modelFile:unsubscribeModelChange': () => void;
  /** To the window: the file was written, or it is gone. Saving the model from the window itself counts too. */
  'modelFile:changed': (change: { readonly filePath: string; readonly isDeleted: boolean }) => void;
}

declare module '../messages/channels.ts' {
  interface Channels extends ModelFileChannels {}
}
