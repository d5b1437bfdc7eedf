export interface FakeRequest {
  /** "de", "en_GB". English when left out, or unknown. */
  readonly fakerLocalization?: string | undefined;
  /** Expressions of JavaScript, as fields have them. Each is evaluated as often as it stands here. */
  readonly fakerFunctions: readonly string[];
}

/** What one expression gave: a value as JSON text, or why it gave none. */
export interface FakeValue {
  readonly value?: string;
  readonly warning?: string;
  readonly error?: string;
}

/** Where a document breaks its schema. */
export interface Violation {
  readonly keyword: string;
  /** A JSON Pointer into the document. */
  readonly path: string;
  readonly message: string;
}

export interface SampleChannels {
  /** One answer for each function, in their order. */
  'samples:evaluateFakes': (request: FakeRequest) => readonly FakeValue[];
  /** Fails when the schema names no known draft, or can't be compiled. */
  'samples:validate': (request: { readonly schema: object; readonly data: unknown }) => readonly Violation[];
  /** Ends the window's worker, and with it what the functions of a model have done to the library. */
  'samples:forgetModel': () => void;
}

declare module '../messages/channels.ts' {
  interface Channels extends SampleChannels {}
}
