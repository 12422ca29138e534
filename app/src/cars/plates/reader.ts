let worker: Worker | undefined

/** Loads what reading takes, some 15 MB, with the first scan; it stays for the next. */
export function startReader(): Worker {
  worker ??= new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  worker.onerror = stop
  return worker
}

function stop() {
  worker?.terminate()
  worker = undefined
}

/** The licence plate in a picture, empty where none is found. */
export async function readPlate(picture: Blob): Promise<string> {
  const bitmap = await createImageBitmap(picture).catch(() => undefined)
  if (!bitmap) return ''
  const { port1: here, port2: there } = new MessageChannel()
  const reader = startReader()
  reader.postMessage({ bitmap, there }, [bitmap, there])
  return new Promise(resolve => {
    const end = (plate = '') => {
      here.close()
      resolve(plate)
    }
    here.onmessage = ({ data }: MessageEvent<string | undefined>) => {
      // Something was not loaded: the next scan tries again.
      if (data === undefined) stop()
      end(data)
    }
    reader.addEventListener('error', () => end())
  })
}
