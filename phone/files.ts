/*
 * Keeps named text files in one folder of the app's data directory, and hands one to another app
 * by its URI. Callers give bare names; a shared helper puts the folder before them, so the same
 * name reaches the same file in each method.
 */
import { Directory, Encoding, type FilesystemPlugin } from '@capacitor/filesystem';
import type { FileOpenerPlugin } from '@capacitor-community/file-opener';
import type { PhoneFiles } from '../src/platform/phone-shell';

const folder = 'assessments';
const directory = Directory.Data;
const at = (name: string) => ({ path: `${folder}/${name}`, directory });

/** The app's own files. Nobody else on the phone sees them, until one is opened in another app. */
export const filesOf = (filesystem: FilesystemPlugin, opener: FileOpenerPlugin): PhoneFiles => ({
  // A failure of mkdir is ignored, so a folder that is there already does no harm. Subfolders are
  // left out of the answer.
  async names() {
    // There is no folder before the first file.
    await filesystem.mkdir({ path: folder, directory, recursive: true }).catch(() => {});
    const { files } = await filesystem.readdir({ path: folder, directory });
    return files.filter(({ type }) => type === 'file').map(({ name }) => name);
  },
  async read(name) {
    const { data } = await filesystem.readFile({ ...at(name), encoding: Encoding.UTF8 });
    // In a browser the plug-in may give a Blob instead of a string; both end as text.
    return typeof data === 'string' ? data : data.text();
  },
  async write(name, text) {
    await filesystem.writeFile({ ...at(name), data: text, encoding: Encoding.UTF8, recursive: true });
  },
  rename: (name, newName) =>
    filesystem.rename({ from: at(name).path, to: at(newName).path, directory, toDirectory: directory }),
  remove: (name) => filesystem.deleteFile(at(name)),
  async view(name, contentType) {
    const { uri } = await filesystem.getUri(at(name));
    await opener.open({ filePath: uri, contentType });
  },
});
