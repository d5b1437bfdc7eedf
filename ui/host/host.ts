import type { StartRecord } from '../../common/channels/windows.ts';
import type { Peer } from '../../common/messages/peer.ts';
import type { Size } from '../../model/layout.ts';

/** What a window needs from where it runs: a page of a browser, or Node.js for a command that draws nothing. */
export interface Host {
  readonly main: Peer;
  readonly start: StartRecord;
  /** Set in the window of a command: nobody answers a dialog there. */
  readonly unattended?: Unattended;
  /** While held, the window asks before it closes: `onCloseAttempt` hears that somebody tried. */
  holdClosing(isHeld: boolean): void;
  /** The window is one of our own, which can be closed a moment later: the person isn't asked only for its being held. */
  readonly isOwnWindow?: boolean;
  /** Applies what somebody is typing. Where that takes a while to reach the model, the promise waits for it. */
  readonly endTyping?: () => Promise<unknown> | undefined;
  /** Whether what opens now answers the person. It doesn't while they write a text, nor after `beginUnasked`. */
  readonly isAskedFor?: () => boolean;
  /**
   * For whatever may open a dialog by itself, such as a change that somebody else has made: waits for a pause in typing.
   */
  readonly beginUnasked?: () => Promise<void>;
  /** Waits for a pause in typing; undefined while there is one. */
  readonly untilKeysRest?: () => Promise<void> | undefined;
  /** What somebody has typed that may be nowhere else yet. */
  readonly readTypedTexts?: () => readonly TypedText[];
  /** Begins anew, with the settings as they are now. Whatever wasn't saved is gone. */
  readonly reload?: () => void;
  /** The size of the page between the side panes, also before a model is open. The window has these columns then. */
  readonly measurePage?: (columns: string) => Size;
  /** What the person has copied last, in whatever program. */
  readonly systemClipboard?: SystemClipboard;
  setTitle(title: string): void;
  onAppearanceOfSystem(listener: (appearance: 'light' | 'dark') => void): void;
  /** The person has turned to the window, or away from it. */
  onActivation(listener: (isActive: boolean) => void): void;
  /** The person points, scrolls or types. */
  onInput(listener: () => void): void;
}

export interface TypedText {
  /** What a person calls the place: "Comments". */
  readonly place: string;
  readonly text: string;
}

export interface SystemClipboard {
  readonly write: (text: string) => void;
  /** Whether the text that was written is still there. */
  readonly has: (text: string) => Promise<boolean>;
}

/** Where a window that nobody looks at says what it would have shown. */
export interface Unattended {
  /** What was done that its person should know of. */
  report(text: string): void;
  warn(text: string): void;
  progress(text: string): void;
}
