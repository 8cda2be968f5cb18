// Test files run one after another in the same browser profile. Each finds it empty.
export {}

localStorage.clear()
for (const { name } of await indexedDB.databases()) if (name !== undefined) await deleteDatabase(name)

function deleteDatabase(name: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name)
    request.onsuccess = () => resolve()
    request.onerror = () => reject(request.error)
  })
}
