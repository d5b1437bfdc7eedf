/** Bytes as a text that a message can carry. */
export const toBase64 = (bytes: Uint8Array): string => {
  const pieces: string[] = [];
  for (let start = 0; start < bytes.length; start += mostArguments) {
    pieces.push(Reflect.apply(String.fromCharCode, undefined, bytes.subarray(start, start + mostArguments)));
  }
  return btoa(pieces.join(''));
};

/** With many more, a call overflows the stack. */
const mostArguments = 0x4000;

export const fromBase64 = (text: string): Uint8Array<ArrayBuffer> => {
  const letters = atob(text);
  const bytes = new Uint8Array(letters.length);
  for (let index = 0; index < letters.length; index++) bytes[index] = letters.charCodeAt(index);
  return bytes;
};
