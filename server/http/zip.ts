import { crc32 } from 'node:zlib';

export interface ZipFile {
  name: string;
  content: Uint8Array;
}

/** The earliest date in this format, because the files here have no date. */
const FIRST_DAY = 0x21;

/** Packs files into one archive, with safe and unique names. */
export function zip(files: ZipFile[]): Buffer {
  return pack(withSafeNames(files));
}

/** Packs files with exactly the given names, without compression. Names can contain folders. */
export function pack(files: ZipFile[]): Buffer {
  const contents: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, content } of files) {
    const nameBytes = Buffer.from(name);
    const description = describe(nameBytes, content);
    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    contents.push(Buffer.from('PK\x03\x04'), description, nameBytes, Buffer.from(content));
    directory.push(Buffer.from('PK\x01\x02\x14\x00'), description, place, nameBytes);
    offset += 4 + description.length + nameBytes.length + content.length;
  }
  const list = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06');
  end.writeUInt16LE(files.length, 8);
  end.writeUInt16LE(files.length, 10);
  end.writeUInt32LE(list.length, 12);
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...contents, list, end]);
}

/** The part that is both before a file and in the directory at the end: version, flags, date, checksum and sizes. */
function describe(name: Buffer, content: Uint8Array): Buffer {
  const description = Buffer.alloc(26);
  description.writeUInt16LE(20, 0);
  description.writeUInt16LE(0x800, 2); // The name is UTF-8.
  description.writeUInt16LE(FIRST_DAY, 8);
  description.writeUInt32LE(crc32(content), 10);
  description.writeUInt32LE(content.length, 14);
  description.writeUInt32LE(content.length, 18);
  description.writeUInt16LE(name.length, 22);
  return description;
}

/**
 * Makes names unique, and removes anything that could place a file outside of the folder in which the archive is
 * unpacked.
 */
function withSafeNames(files: ZipFile[]): ZipFile[] {
  const taken = new Set<string>();
  return files.map(({ name, content }) => {
    const safe = name.replace(/[\\/]/g, '_').replace(/^\.+/, '_');
    let free = safe;
    for (let number = 2; taken.has(free); number++) free = `${number} ${safe}`;
    taken.add(free);
    return { name: free, content };
  });
}
