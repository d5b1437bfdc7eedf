/** What browsers, their workers and Node.js all have: plain files may use it without the types of any of them. */

declare const console: Record<'debug' | 'info' | 'warn' | 'error', (...values: unknown[]) => void>;

/**
 * Browsers answer with a number and Node.js with an object. As `unknown`, it can only be handed on
 * to `clearTimeout`.
 */
declare function setTimeout(callback: () => void, milliseconds?: number): unknown;
declare function clearTimeout(timer: unknown): void;
declare function setInterval(callback: () => void, milliseconds?: number): unknown;
declare function clearInterval(timer: unknown): void;
declare function queueMicrotask(callback: () => void): void;
declare function structuredClone<Value>(value: Value): Value;
declare function atob(text: string): string;
/**
 * Throws for characters beyond U+00FF, since each one stands for a byte.
 */
declare function btoa(text: string): string;

declare const performance: { now(): number };
/**
 * `getRandomValues` fills the given array itself and returns it. It throws for more than 65,536
 * bytes.
 */
declare const crypto: { randomUUID(): string; getRandomValues<Bytes extends ArrayBufferView>(bytes: Bytes): Bytes };

declare class TextEncoder {
  encode(text?: string): Uint8Array<ArrayBuffer>;
}
declare class TextDecoder {
  /**
   * With `fatal`, malformed bytes throw, where otherwise U+FFFD takes their place.
   */
  constructor(encoding?: string, options?: { readonly fatal?: boolean; readonly ignoreBOM?: boolean });
  /**
   * With `stream`, a character that is cut at the end waits for the next call.
   */
  decode(bytes?: ArrayBuffer | ArrayBufferView, options?: { readonly stream?: boolean }): string;
}

interface AbortSignal {
  readonly aborted: boolean;
  readonly reason: unknown;
  throwIfAborted(): void;
  /**
   * An abort that has already happened isn't told again, so look at `aborted` first.
   */
  addEventListener(type: 'abort', listener: () => void, options?: { readonly once?: boolean }): void;
  removeEventListener(type: 'abort', listener: () => void): void;
}
declare class AbortController {
  readonly signal: AbortSignal;
  abort(reason?: unknown): void;
}

declare class URLSearchParams {
  constructor(from?: string | Record<string, string>);
  get(name: string): string | null;
  set(name: string, value: string): void;
  has(name: string): boolean;
  toString(): string;
}
declare class URL {
  /**
   * Null where the constructor would throw.
   */
  static parse(address: string, base?: string): URL | null;
  constructor(address: string, base?: string | URL);
  static canParse(address: string, base?: string): boolean;
  href: string;
  protocol: string;
  /**
   * With the port, which `hostname` leaves out.
   */
  host: string;
  hostname: string;
  port: string;
  pathname: string;
  search: string;
  hash: string;
  username: string;
  password: string;
  readonly origin: string;
  /**
   * A change in these shows in `search` and `href`, too.
   */
  readonly searchParams: URLSearchParams;
  toString(): string;
}
