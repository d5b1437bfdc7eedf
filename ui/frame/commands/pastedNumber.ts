/** A number as others write it, the way an input for numbers takes it. Nothing when it is none. */
export const readPastedNumber = (text: string): string | undefined => {
  const written = text.trim();
  const plain = grouped.test(written)
    ? written.replace(/[,\s]/g, '')
    : withDecimalComma.test(written)
      ? written.replace(/[.\s]/g, '').replace(',', '.')
      : written;
  return /^[-+.\de]+$/i.test(plain) && !Number.isNaN(Number(plain)) ? plain : undefined;
};

/** "1,000" is a thousand, as the rest of the window speaks English; "0,125" can't be one. */
const grouped = /^[-+]?[1-9]\d{0,2}([,\s]\d{3})+(\.\d+)?$/;
const withDecimalComma = /^[-+]?(\d+|\d{1,3}([.\s]\d{3})+),\d+$/;
