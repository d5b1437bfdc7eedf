/*
 * Turns the certificate settings of a connection into options for Node's TLS. The SSL type decides
 * the way: the usual type adds nothing, keystores are converted from Java's format, and the rest
 * read an authority and perhaps a client certificate from files.
 */
import type { SecureContextOptions } from 'node:tls';
import { type CloudConnection, cloudSslTypes } from '../../config/connections/cloudConnections.ts';
import { readAuthority, readCertificate } from '../databases/readCertificate.ts';

/** The authorities that a connection trusts in addition to those of this computer, and its own certificate. */
export const readCertificates = async (connection: CloudConnection): Promise<SecureContextOptions> => {
  const { sslType = cloudSslTypes.usual, certAuthorityPath, clientCert, clientPrivateKey } = connection;
  if (sslType === cloudSslTypes.usual) return {};
  if (sslType === cloudSslTypes.keystores) return readKeystores(connection);

  const authority = certAuthorityPath ? { ca: await readAuthority(certAuthorityPath) } : {};
  // A client certificate in the settings is ignored unless the type asks for both sides.
  if (sslType !== cloudSslTypes.both || !clientCert) return authority;

  const cert = await readCertificate(clientCert);
  // A PKCS #12 file holds certificate and key together. Otherwise, without a separate key file,
  // the certificate's file is also used as the key, which suits a PEM file containing both.
  const client = /\.(p12|pfx)$/i.test(clientCert)
    ? { pfx: cert }
    : { cert, key: clientPrivateKey ? await readCertificate(clientPrivateKey) : cert };
  return { ...authority, ...client, passphrase: connection.clientKeyPassword };
};

const readKeystores = async (connection: CloudConnection): Promise<SecureContextOptions> => {
  const { toPem } = (await import('jks-js')).default;
  const read = async (path: string | undefined, password = '') => {
    // Either store may be left out; it then counts as empty.
    if (!path) return [];
    const bytes = await readCertificate(path);
    try {
      return Object.values(toPem(bytes, password));
    } catch {
      throw new Error(`${path} is no Java keystore, or its password is another.`);
    }
  };
  const trusted = await read(connection.trustStorePath, connection.trustStorePassword);
  // The first entry with a private key identifies this client; entries that hold only certificates
  // can't.
  const own = (await read(connection.keyStorePath, connection.keyStorePassword)).find(({ key }) => key);

  return {
    ...(trusted.length > 0 && { ca: trusted.flatMap(({ ca, cert }) => ca ?? cert ?? []) }),
    ...(own && { cert: own.cert, key: own.key }),
  };
};
