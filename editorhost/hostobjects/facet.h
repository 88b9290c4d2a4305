#pragma once

#include "editorhost/editor.h"

// A face of the editor object towards the host: it shares the editor's identity and count.
template <class Interface> class EditorFacet : public Interface {
public:
    explicit EditorFacet(CompIMPInitialise& editor)
        : editor(editor) {}

    Result QueryInterface(const IID& id, void** out) override { return editor.QueryInterface(id, out); }
    std::int32_t AddRef() override { return editor.AddRef(); }
    std::int32_t Release() override { return editor.Release(); }

protected:
    ~EditorFacet() = default;
    CompIMPInitialise& editor;
};
