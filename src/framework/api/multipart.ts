/** A file on its way to a record's field, with the form fields that go along. */
export interface MultipartFile {
  fieldName: string;
  fileData: { name?: string; type?: string; binary: Blob | BlobPart };
  formData?: Record<string, string>;
}
