export interface LinkChannels {
  /** Opens a web address or a mail address in the person's own programs. */
  'links:open': (request: { readonly address: string }) => void;
  /** The same for a link that was clicked. False where the page itself is in the person's browser, which opens it. */
  'links:follow': (request: { readonly address: string }) => boolean;
  /** Shows a file or folder in the system's program for it. False when there is none. */
  'links:openPath': (request: { readonly path: string }) => boolean;
  /** False when there is no terminal. */
  'links:openTerminal': (request: { readonly folder: string }) => boolean;
  /** Shows where the file of a "file:" address lies, and never opens it: a stranger's model may name a program. */
  'links:showInFolder': (request: { readonly address: string }) => void;
  /** A file or an address that a model names. Whatever is no plain file, or has no end, is refused with a sentence. */
  'links:readLinkedFile': (request: { readonly path: string }) => LinkedContent;
}

/** A text, or the address that a server names in its place. Whether that may be called is for the window to say. */
export type LinkedContent = string | { readonly movedTo: string };

declare module '../messages/channels.ts' {
  interface Channels extends LinkChannels {}
}
