import { inject } from '@angular/core';
import { Overlays } from '../../platform/overlays/overlays.service';
import { MediaUploadService } from './media-upload.service';
import { MediaService } from './media.service';

/** Takes a picture of this device into the library, and gives its address. Null when there is none; what fails is told. */
export function addPicture() {
  const library = inject(MediaService);
  const overlays = inject(Overlays);
  const uploads = inject(MediaUploadService);

  return async (title: string, group: string | null = null): Promise<string | null> => {
    const picture = await uploads.getMedia('image').catch(() => null);
    if (!picture) return null;
    try {
      const url = await overlays.busy(() => uploads.uploadPicture(picture, `media/${group ?? ''}${Date.now()}`));
      library
        .add({ type: 'image', fileExtension: null, url, title, group })
        .catch((error: unknown) => console.error('The picture is missing in the library.', error));
      return url;
    } catch (error) {
      await uploads.tellFailure(error);
      return null;
    }
  };
}
