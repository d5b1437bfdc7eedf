/** Numbers from 0 up to 1 that depend on the seed alone, so that a sample is the same each time that it is made. */
export const createRandom = (seed: string): (() => number) => {
  let state = 0x81_1c_9d_c5;
  for (let place = 0; place < seed.length; place += 1) state = Math.imul(state ^ seed.charCodeAt(place), 0x01_00_01_93);

  return () => {
    state = (state + 0x6d_2b_79_f5) | 0;
    const mixed = Math.imul(state ^ (state >>> 15), state | 1);
    const spread = (mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)) ^ mixed;
    return ((spread ^ (spread >>> 14)) >>> 0) / 2 ** 32;
  };
};

export const getSeed = ({ id }: { readonly id: string }, variant: number): string =>
  variant === 0 ? id : `${id} ${variant}`;

export const getRandomString = (seed: string, length: number): string => {
  const random = createRandom(seed);

  return Array.from({ length }, () => letters[Math.floor(random() * letters.length)]).join('');
};

const letters = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789';
