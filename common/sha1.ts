/** In hexadecimal digits. It names a text by its content and protects nothing; the platforms' own can't answer at once. */
export const sha1 = (text: string): string => {
  const bytes = new TextEncoder().encode(text);
  // Room for the byte 0x80 and the eight bytes of the length, in whole blocks of 64: 55 bytes fit
  // into one block, 56 need two.
  const padded = new Uint8Array(Math.ceil((bytes.length + 9) / 64) * 64);
  padded.set(bytes);
  padded[bytes.length] = 0x80;
  const view = new DataView(padded.buffer);
  // The length is counted in bits. `DataView` writes the high byte first unless told otherwise, as
  // SHA-1 wants it.
  view.setBigUint64(padded.length - 8, BigInt(bytes.length * 8));

  const hash = Uint32Array.of(0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476, 0xc3d2e1f0);
  const words = new Int32Array(80);
  const word = (index: number) => words[index] ?? 0;
  for (let block = 0; block < padded.length; block += 64) {
    let [a = 0, b = 0, c = 0, d = 0, e = 0] = hash;
    for (let round = 0; round < 80; round++) {
      words[round] =
        round < 16
          ? view.getInt32(block + round * 4)
          : rotate(word(round - 3) ^ word(round - 8) ^ word(round - 14) ^ word(round - 16), 1);
      const mixed =
        round < 20
          ? ((b & c) | (~b & d)) + 0x5a827999
          : round < 40
            ? (b ^ c ^ d) + 0x6ed9eba1
            : round < 60
              ? ((b & c) | (b & d) | (c & d)) + 0x8f1bbcdc
              : (b ^ c ^ d) + 0xca62c1d6;
      // `| 0` brings the sum back to 32 bits before the next round.
      [a, b, c, d, e] = [(rotate(a, 5) + mixed + e + word(round)) | 0, a, rotate(b, 30), c, d];
    }
    // A `Uint32Array` keeps each sum modulo 2^32, without a sign, so the digits below need no
    // correction.
    hash.set([a, b, c, d, e].map((part, index) => part + (hash[index] ?? 0)));
  }
  return [...hash].map((part) => part.toString(16).padStart(8, '0')).join('');
};

const rotate = (value: number, by: number): number => (value << by) | (value >>> (32 - by));
