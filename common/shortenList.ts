/** For a sentence that names things, of which there may be thousands. */
export const shortenList = (names: readonly string[], most = 10): readonly string[] =>
  names.length > most ? [...names.slice(0, most), '…'] : names;
