import { Transform } from 'node:stream';

/** Passes on unpacked bytes up to a limit, since a few megabytes can unpack to any size. */
export const createSizeLimit = (longest: number, createError: () => Error): Transform => {
  let size = 0;
  return new Transform({
    transform: (bytes: Uint8Array, _encoding, done) => {
      size += bytes.length;
      if (size > longest) done(createError());
      else done(null, bytes);
    },
  });
};
