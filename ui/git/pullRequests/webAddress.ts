/** Only a web address can be opened, and a server may send anything in its place. */
export const toWebAddress = (address: string | undefined): string | undefined =>
  address && /^https?:\/\//i.test(address) ? address : undefined;
