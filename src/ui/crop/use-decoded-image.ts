import { useEffect, useEffectEvent, useState } from "react";

/** The picture in a file, null until it is decoded. Its address lives as long as it is used. */
export function useDecodedImage(file: File, onFail: () => void): HTMLImageElement | null {
  const [image, setImage] = useState<HTMLImageElement | null>(null);
  const fail = useEffectEvent(onFail);
  useEffect(() => {
    const url = URL.createObjectURL(file);
    const element = new Image();
    element.onload = () => (element.naturalWidth > 0 ? setImage(element) : fail());
    element.onerror = () => fail();
    element.src = url;
    return () => {
      element.onload = null;
      element.onerror = null;
      setImage(null);
      URL.revokeObjectURL(url);
    };
  }, [file]);
  return image;
}
