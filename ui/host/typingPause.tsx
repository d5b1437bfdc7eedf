/** In milliseconds. Between two words, hardly anybody takes longer. */
const pause = 1500;

let isAsked = true;
let lastKey = -pause;

/** From then on, `isAskedFor` and `beginUnasked` know what the person does. */
export const watchKeys = (): void => {
  const listen = <Type extends 'input' | 'keydown' | 'pointerdown'>(
    type: Type,
    listener: (event: WindowEventMap[Type]) => void,
  ) => addEventListener(type, listener, { capture: true, passive: true });
  listen('pointerdown', noteWish);
  // A key may ask for something, until it turns out to have written a letter.
  listen('keydown', () => {
    lastKey = performance.now();
    noteWish();
  });
  listen('input', (event) => {
    isAsked = !(event instanceof InputEvent);
  });
};

/** The person has asked for something: what opens now is the answer. */
export const noteWish = (): void => {
  isAsked = true;
};

/** Not while the person writes a text, nor after something has begun by itself. */
export const isAskedFor = (): boolean => isAsked;

/** Undefined if nobody has pressed a key for a while, and no name is being typed. */
export const untilKeysRest = (): Promise<void> | undefined => (getTimeToRest() > 0 ? waitForRest() : undefined);

export const beginUnasked = async (): Promise<void> => {
  await untilKeysRest();
  isAsked = false;
};

/** The editor of a name would end as soon as something else takes the focus. */
const getTimeToRest = (): number =>
  document.querySelector('[data-is-naming]') ? pause : lastKey + pause - performance.now();

const waitForRest = async (): Promise<void> => {
  while (getTimeToRest() > 0) await new Promise((resolve) => setTimeout(resolve, getTimeToRest()));
};
