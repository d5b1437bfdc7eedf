import { getCACertificates, setDefaultCACertificates } from 'node:tls';

/**
 * Trusts the authorities of this computer. Many companies inspect encrypted traffic, or have servers of their own: the
 * system and all browsers know their certificates, but Node.js doesn't.
 */
export const trustSystemCertificates = (): void => {
  if (isDone) return;
  isDone = true;
  setDefaultCACertificates([...new Set([...getCACertificates('default'), ...getCACertificates('system')])]);
};
let isDone = false;
