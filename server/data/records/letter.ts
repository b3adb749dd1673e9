import { escape as escapeMarkup } from 'lodash-es';
import { pack } from '../../http/zip.ts';
import type { FileContent } from './world.ts';

const FORMATS = 'http://schemas.openxmlformats.org';
const TEXT_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

const FRAME = {
  '[Content_Types].xml': `<Types xmlns="${FORMATS}/package/2006/content-types">
  <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
  <Override PartName="/word/document.xml" ContentType="${TEXT_TYPE}.main+xml"/>
</Types>`,
  '_rels/.rels': `<Relationships xmlns="${FORMATS}/package/2006/relationships">
  <Relationship Id="text" Type="${FORMATS}/officeDocument/2006/relationships/officeDocument" Target="word/document.xml"/>
</Relationships>`,
};

/** Creates a text document with these paragraphs. */
export function letter(name: string, paragraphs: string[]): FileContent {
  const body = paragraphs.map((text) => `<w:p><w:r><w:t>${escapeMarkup(text)}</w:t></w:r></w:p>`).join('');
  const parts = {
    ...FRAME,
    'word/document.xml': `<w:document xmlns:w="${FORMATS}/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
  };
  const files = Object.entries(parts).map(([path, text]) => ({ name: path, content: Buffer.from(text) }));
  return { name: `${name}.docx`, type: TEXT_TYPE, content: pack(files) };
}
