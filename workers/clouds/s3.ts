/*
 * Reads a bucket of S3, or of a server that speaks its protocol, as a Storage with folders and
 * byte ranges. The settings for AWS supply the keys and a request handler built on `send`, which
 * is wrapped here because the client wants bodies as streams. Both methods share that one client
 * and the bucket from the parsed location.
 */
import { Readable } from 'node:stream';
import { GetObjectCommand, ListObjectsV2Command, S3Client } from '@aws-sdk/client-s3';
import { getAwsClientSettings } from '../databases/awsClientSettings.ts';
import { parseLocation, portionLength, toFile, toFolder, type Storage, type StoreContext } from './store.ts';

export const openS3 = ({ connection, send }: StoreContext): Storage => {
  // In the address that the console shows, the bucket comes before the server's name.
  const path = connection.path?.replace(/^https:\/\/([^/]+)\.s3[.-](?:[\w-]+\.)?amazonaws\.com(?=\/|$)/, '$1');
  // A console address of the bucket `shop` with the path `/sales/2024` has become
  // `shop/sales/2024` by now: no origin, and the folder `sales/2024/`.
  const location = parseLocation(path);
  const { origin, container: Bucket } = location;
  const { requestHandler, ...settings } = getAwsClientSettings(connection, send);
  const handle: (...words: Parameters<typeof requestHandler.handle>) => unknown = async (request) => {
    const { response } = await requestHandler.handle(request);
    // The list around the body makes the stream give the bytes as one chunk.
    return { response: { ...response, body: Readable.from([response.body], { objectMode: false }) } };
  };
  const client = new S3Client({
    region: 'us-east-1',
    ...settings,
    ...(origin && { endpoint: origin, forcePathStyle: true }),
    requestHandler: { handle },
    followRegionRedirects: true,
    // Checksums are for whole objects, but only ranges are read.
    responseChecksumValidation: 'WHEN_REQUIRED',
  });

  return {
    location,
    list: async ({ folder: Prefix, cursor: ContinuationToken }) => {
      const listed = await client.send(
        new ListObjectsV2Command({ Bucket, Prefix, ContinuationToken, Delimiter: '/', MaxKeys: portionLength }),
      );
      const folders = (listed.CommonPrefixes ?? []).map((each) => toFolder(each.Prefix ?? ''));
      const files = (listed.Contents ?? []).map(({ Key = '', Size }) => toFile(Key, Size));
      // The last page has no token, so a missing cursor ends the listing.
      return { entries: [...folders, ...files], cursor: listed.NextContinuationToken };
    },
    readRange: async (Key, { fromByte, toByte }) => {
      // Both ends of an HTTP range are included: 0 to 1 are two bytes.
      const { Body } = await client.send(new GetObjectCommand({ Bucket, Key, Range: `bytes=${fromByte}-${toByte}` }));
      return (await Body?.transformToByteArray()) ?? new Uint8Array();
    },
  };
};
